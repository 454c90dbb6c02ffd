import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { jsonBytes } from '../request.js';
import { text, trimmedText } from '../text.js';
import { RevisionSchema } from './account.js';
import { call, connectionErrors, exampleId, nextCursor, selectOne, selectPage } from './family.js';
import { isSafeBaseUrl, isShell } from './transport-rules.js';

const RequirementIdSchema = z.string().regex(/^[a-z][a-z0-9-]{0,39}$/, 'Invalid requirement ID');

export const CreationNeedsSchema = z.strictObject({
  intent: trimmedText(0, 500).default(''),
  service: trimmedText(1, 80).optional(),
  requirements: z
    .array(
      z.strictObject({
        id: RequirementIdSchema,
        description: trimmedText(1, 200),
        access: z.enum(['read', 'write']),
      }),
    )
    .max(12)
    .refine((needed) => new Set(needed.map(({ id }) => id)).size === needed.length, 'Duplicate requirement')
    .default([]),
  /** Whether repositories and the like are chosen for each task, or belong to the connection. */
  targetMode: z.enum(['unspecified', 'task', 'connection']).default('unspecified'),
});
export type CreationNeedsSchema = z.output<typeof CreationNeedsSchema>;

/** The program or web service that the user wants to be used, and no other. A kept one has passed the rules of its time. */
const KeptSourceSchema = z.discriminatedUnion('transport', [
  z.strictObject({
    transport: z.literal('cli'),
    executable: trimmedText(1, 500).regex(/^[^\r\n]*$/, 'Use a single line of text.'),
    authentication: z.enum(['auto', 'none', 'external', 'env']),
  }),
  z.strictObject({
    transport: z.literal('api'),
    baseUrl: text(0, 500),
    authentication: z.enum(['auto', 'none', 'bearer', 'api-key', 'basic']),
  }),
]);

export const CustomConnectionSourceSchema = KeptSourceSchema.superRefine((source, { addIssue }) => {
  if (source.transport === 'cli') {
    const message = 'Enter a CLI executable, not a shell command';
    if (isShell(source.executable)) addIssue({ code: 'custom', path: ['executable'], message });
  } else if (!URL.canParse(source.baseUrl) || !isSafeBaseUrl(source.baseUrl)) {
    const message = 'Use HTTPS or local HTTP without credentials, query or fragment';
    addIssue({ code: 'custom', path: ['baseUrl'], message });
  }
});
export type CustomConnectionSourceSchema = z.output<typeof CustomConnectionSourceSchema>;

const FlowSchema = z.enum(['requirements', 'fixed']);
const StateSchema = z.enum(['active', 'paused', 'cancelled']);
const EXCEEDS_BUDGET = 'Request exceeds the transport budget';

export const CreationStartSchema = z
  .strictObject({
    ...CreationNeedsSchema.shape,
    id: UuidSchema,
    flow: FlowSchema.default('requirements'),
    custom: CustomConnectionSourceSchema.optional(),
  })
  .refine((request) => jsonBytes(request) <= 4_000, EXCEEDS_BUDGET)
  .refine(({ flow, custom }) => flow !== 'fixed' || custom !== undefined, {
    error: 'Fixed setup requires a CLI/API source',
    path: ['custom'],
  });
export type CreationStartSchema = z.output<typeof CreationStartSchema>;

/** Which capability of the connector serves which requirement. */
const MappingsSchema = z
  .array(z.strictObject({ requirementId: RequirementIdSchema, capabilityId: text(1, 100) }))
  .max(12);

/** An absent field leaves the value alone, null clears it. */
export const CreationUpdateSchema = z.strictObject({
  id: UuidSchema,
  expectedRevision: RevisionSchema,
  needs: CreationNeedsSchema.optional(),
  custom: CustomConnectionSourceSchema.optional(),
  connectorId: text(1, 100).nullable().optional(),
  connectionId: UuidSchema.nullable().optional(),
  setupId: UuidSchema.nullable().optional(),
  mappings: MappingsSchema.optional(),
  state: StateSchema.optional(),
});
export type CreationUpdateSchema = z.output<typeof CreationUpdateSchema>;

/** A wish for a connection that does not exist yet. How far it has come is worked out anew whenever somebody looks. */
export const CreationSchema = z
  .strictObject({
    id: UuidSchema,
    flow: FlowSchema.optional(),
    needs: CreationNeedsSchema,
    custom: KeptSourceSchema.optional(),
    revision: RevisionSchema,
    state: StateSchema,
    connectorId: text(1, 100).nullable(),
    connectionId: UuidSchema.nullable(),
    setupId: UuidSchema.nullable(),
    mappings: MappingsSchema,
    createdAt: z.iso.datetime(),
    updatedAt: z.iso.datetime(),
  })
  .refine((record) => jsonBytes(record) <= 5_000, EXCEEDS_BUDGET);
export type CreationSchema = z.output<typeof CreationSchema>;

export const CreationViewSchema = z.strictObject({
  creation: CreationSchema,
  phase: z.enum([
    'clarify',
    'discover',
    'capability-gap',
    'review',
    'connect',
    'verify',
    'complete',
    'paused',
    'cancelled',
  ]),
  gaps: z.array(z.strictObject({ requirementId: z.string(), reason: z.string() })).max(12),
  nextAction: z.string(),
});
export type CreationViewSchema = z.output<typeof CreationViewSchema>;

/** Requests for connections that do not exist yet. */
export const connectionCreation = {
  'connections.creation.start': {
    summary:
      "Start durable connector creation before asking for missing information. Supply a UUID and the user's intent; service, read/write requirements and target timing may be clarified later. Custom CLI/API starts include custom transport, executable/baseUrl and authentication (auto or the supported method). These nonsecret settings survive needs refinement. Identical ID retries reuse the request. This grants no access.",
    mutation: true,
    changes: 'shared',
    agents: 'allowed',
    shows: 'shared',
    input: CreationStartSchema,
    reply: CreationViewSchema,
    errors: connectionErrors,
    examples: [
      call('connections.creation.start', { id: exampleId.third, intent: 'Create a connection to our issue tracker' }),
    ],
  },
  'connections.creation.update': {
    summary:
      'Refine a creation request with expectedRevision. needs replaces the requirement set; preserve all user requirements. Select a connector, inspect its capabilities with connectors.inspect (including inactive drafts), map requirements to those capability IDs, never operation IDs, link a matching account and setup. Changed needs or mappings invalidate verification links. custom may be corrected before an account is linked; changing it clears the selected implementation. Never change the user-selected source without their request. state pauses/resumes/cancels; no caller can set success.',
    mutation: true,
    changes: 'shared',
    agents: 'allowed',
    shows: 'shared',
    input: CreationUpdateSchema,
    reply: CreationViewSchema,
    errors: connectionErrors,
    examples: [
      call('connections.creation.update', {
        id: exampleId.third,
        expectedRevision: 1,
        needs: {
          intent: 'Read and update work items',
          service: 'Issue tracker',
          requirements: [
            { id: 'read-items', description: 'Read work items', access: 'read' },
            { id: 'update-items', description: 'Update work items', access: 'write' },
          ],
          targetMode: 'task',
        },
      }),
    ],
  },
  'connections.creation.inspect': {
    summary:
      'Read creation requirements, capability gaps and evidence-derived next action. Completion requires all linked setup gates including a verified result; skipping cannot pass.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectOne,
    reply: CreationViewSchema,
    errors: connectionErrors,
    examples: [call('connections.creation.inspect', { id: exampleId.third })],
  },
  'connections.creation.list': {
    summary:
      'List durable creation requests, including incomplete requests that have no connector or connection yet. Use inspect for current derived progress.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPage,
    reply: z.strictObject({ creations: z.array(CreationSchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connections.creation.list', {})],
  },
} as const satisfies Family;
