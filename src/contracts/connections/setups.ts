import { z } from 'zod';
import { DigestSchema, distinctIds, UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text, trimmedText } from '../text.js';
import { RevisionSchema } from './account.js';
import { IdentifierSchema } from './connector.js';
import { call, connectionErrors, exampleId, nextCursor, selectOne, selectPageOfAccount } from './family.js';

export const setupStages = [
  'Confirm the task',
  'Find an integration',
  'Connect and sign in',
  'Check data access',
  'Prepare tools',
  'Verify the result',
  'Save and enable',
] as const;
const StageSchema = z.int().min(1).max(setupStages.length);

export const ConnectionSetupStartSchema = z.strictObject({
  id: UuidSchema,
  connectionId: UuidSchema,
  agentId: text(1, 100),
  task: trimmedText(1, 500),
  capabilities: distinctIds(IdentifierSchema, 'Duplicate capability').min(1).max(50),
});
export type ConnectionSetupStartSchema = z.output<typeof ConnectionSetupStartSchema>;

/** Leads one task from the sign-in to a result that the user has accepted. Only what the user decides is stored. */
export const ConnectionSetupSchema = z.strictObject({
  ...ConnectionSetupStartSchema.shape,
  /** A guide belongs to the workspace of its agent. */
  agentIdentity: DigestSchema,
  revision: RevisionSchema,
  state: z.enum(['active', 'paused', 'cancelled', 'complete']),
  focus: StageSchema.nullable(),
  skippedResult: z.boolean(),
  resultExecutionId: text(0, 100).nullable(),
  resultFingerprint: text(0, 64).nullable(),
  startedAt: z.iso.datetime(),
  /** What was proved before this moment does not count. */
  resumedAt: z.iso.datetime(),
  updatedAt: z.iso.datetime(),
});
export type ConnectionSetupSchema = z.output<typeof ConnectionSetupSchema>;

export const ConnectionSetupUpdateSchema = z.strictObject({
  id: UuidSchema,
  expectedRevision: RevisionSchema,
  action: z.enum(['pause', 'resume', 'cancel', 'back', 'skip-result', 'confirm-result', 'finish']),
  stage: StageSchema.optional(),
  executionId: text(1, 100).optional(),
});
export type ConnectionSetupUpdateSchema = z.output<typeof ConnectionSetupUpdateSchema>;

export const ConnectionSetupViewSchema = z.strictObject({
  setup: ConnectionSetupSchema,
  status: z.enum(['running', 'waiting-user', 'failed', 'paused', 'cancelled', 'complete', 'review-required']),
  blocker: z.enum(['account-unavailable', 'agent-unavailable', 'workspace-changed']).nullable(),
  activity: text(0, 300).nullable(),
  currentStage: StageSchema,
  stages: z
    .array(
      z.strictObject({
        number: StageSchema,
        label: z.string(),
        state: z.enum(['complete', 'waiting', 'skipped']),
        detail: z.string(),
      }),
    )
    .length(setupStages.length),
});
export type ConnectionSetupViewSchema = z.output<typeof ConnectionSetupViewSchema>;

/** Guides from the sign-in to a result that the user has accepted. */
export const connectionSetup = {
  'connections.setup.start': {
    summary:
      'Start a durable seven-stage connection setup guide for a task, saved account, Agent and selected services. Identical UUID retries reuse the guide; does not sign in or send model data.',
    mutation: true,
    changes: 'task',
    agents: 'allowed',
    shows: 'shared',
    input: ConnectionSetupStartSchema,
    reply: ConnectionSetupViewSchema,
    errors: connectionErrors,
    examples: [
      call('connections.setup.start', {
        id: exampleId.third,
        connectionId: exampleId.first,
        agentId: 'dar-idovad',
        task: 'Summarize recent messages',
        capabilities: ['mail.read'],
      }),
    ],
  },
  'connections.setup.inspect': {
    summary:
      'Project seven setup stages from current account/check/application approval evidence. No provider data or network checks are read. Paused guides require resume and fresh service checks.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectOne,
    reply: ConnectionSetupViewSchema,
    errors: connectionErrors,
    examples: [call('connections.setup.inspect', { id: exampleId.third })],
  },
  'connections.setup.list': {
    summary:
      'List paged saved setup guides, optionally for a connection. Account, Agent, task and decisions survive restart.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPageOfAccount,
    reply: z.strictObject({ setups: z.array(ConnectionSetupSchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connections.setup.list', {})],
  },
  'connections.setup.update': {
    summary:
      'User-only revision-checked guide control: pause/resume/cancel, back to a stage, confirm a reviewed successful execution, explicitly skip the task trial, or finish. Does not enable account access or grant model consent. Finish requires current readiness; skipped trials remain labelled unverified.',
    mutation: true,
    agents: { refuse: 'Only the user can confirm or control setup progress.', everyone: true },
    input: ConnectionSetupUpdateSchema,
    reply: ConnectionSetupViewSchema,
    errors: connectionErrors,
    examples: [call('connections.setup.update', { id: exampleId.third, expectedRevision: 1, action: 'resume' })],
  },
} as const satisfies Family;
