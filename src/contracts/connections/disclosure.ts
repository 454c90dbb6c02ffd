import { z } from 'zod';
import type { ErrorCode } from '../failure.js';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { RevisionSchema } from './account.js';
import { ModelDestinationSchema } from './consent.js';
import { call, exampleId, usersAccess } from './family.js';

export const DISCLOSURE_NOTICE =
  'Selected account content may be sent to this model provider and retained in local conversations and outputs. Provider retention follows its terms. Background cache warming is off for these conversations. Revoking stops future authorized transmission; it cannot recall data already sent. Changing accounts, permissions or model destination requires a new approval.';

/** What the user is asked to agree to. */
export const DisclosurePreviewSchema = z.strictObject({
  previewId: UuidSchema,
  agentId: z.string(),
  agentName: z.string(),
  revision: z.int(),
  expiresAt: z.iso.datetime(),
  destination: ModelDestinationSchema,
  accounts: z.array(z.strictObject({ connectionId: UuidSchema, label: z.string(), capabilities: z.array(z.string()) })),
  notice: z.string(),
});
export type DisclosurePreviewSchema = z.output<typeof DisclosurePreviewSchema>;

export const DisclosureStatusSchema = z.strictObject({
  agentId: z.string(),
  revision: z.int(),
  /** "review-required": approved, but something has changed since. */
  state: z.enum(['not-approved', 'approved', 'review-required']),
  approvedAt: z.iso.datetime().nullable(),
  destination: ModelDestinationSchema.nullable(),
});
export type DisclosureStatusSchema = z.output<typeof DisclosureStatusSchema>;

const DisclosureSelectSchema = z.strictObject({ agentId: text(1, 80) });

const needs = ['workspace', 'selections'] as const;
const errors = [
  'AGENT_CONFLICT',
  'AGENT_NOT_FOUND',
  'AGENT_PROTECTED',
  'RUNTIME_UNAVAILABLE',
] as const satisfies readonly ErrorCode[];
const agentId = 'dar-idovad';

/** The user's approval that one agent shows the data of its accounts to one model. */
export const disclosure = {
  'agents.connections.preview': {
    summary:
      'Review selected accounts, data scopes and authenticated model destination before user approval. Preview expires in five minutes; no Google content is read. Resolving model authentication may refresh credentials.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    needs,
    input: DisclosureSelectSchema,
    reply: DisclosurePreviewSchema,
    errors,
    examples: [call('agents.connections.preview', { agentId })],
  },
  'agents.connections.status': {
    summary:
      'Check current user disclosure approval against account authorization and authenticated model destination. Does not read Google content; model credentials may refresh.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    needs,
    input: DisclosureSelectSchema,
    reply: DisclosureStatusSchema,
    errors,
    examples: [call('agents.connections.status', { agentId })],
  },
  'agents.connections.approve': {
    summary:
      'User-only: confirm the exact reviewed preview. Rejects expired or changed settings and starts a fresh Agent session. Agent tools cannot approve.',
    mutation: true,
    agents: usersAccess,
    needs,
    tells: 'session',
    input: DisclosureSelectSchema.extend({ previewId: UuidSchema, confirmed: z.literal(true) }),
    reply: DisclosureStatusSchema,
    errors,
    examples: [call('agents.connections.approve', { agentId, previewId: exampleId.first, confirmed: true })],
  },
  'agents.connections.revoke': {
    summary:
      'User-only: revoke disclosure and cancel/reset the Agent session. Already transmitted data cannot be recalled.',
    mutation: true,
    agents: usersAccess,
    needs,
    tells: 'session',
    input: DisclosureSelectSchema.extend({ expectedRevision: RevisionSchema }),
    reply: DisclosureStatusSchema,
    errors,
    examples: [call('agents.connections.revoke', { agentId, expectedRevision: 2 })],
  },
} as const satisfies Family;
