import { z } from 'zod';
import { DigestSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { jsonBytes } from '../request.js';
import { trimmedText } from '../text.js';
import { RevisionSchema } from './account.js';
import { call, connectionErrors, FreeRecordSchema, nextCursor, selectPage } from './family.js';
import { GhResourceSchema, RepositorySchema } from './github.js';
import { DraftIdSchema, KeptDefinitionSchema, TransportDefinitionSchema } from './transport-definition.js';

export const MAX_DEFINITION_BYTES = 5_000;

/** Reads and changes GitHub through its own command. New definitions describe that command themselves. */
export const LegacyConnectorDefinitionSchema = z.strictObject({
  id: DraftIdSchema,
  label: trimmedText(1, 80),
  task: trimmedText(1, 500).optional(),
  transport: z.literal('gh-rest'),
  /** Without a repository, each task names its own. */
  repository: RepositorySchema.optional(),
  operations: z
    .array(z.strictObject({ id: DraftIdSchema, description: trimmedText(1, 300), resource: GhResourceSchema }))
    .min(1)
    .max(8)
    .refine(
      (operations) => new Set(operations.map(({ id }) => id)).size === operations.length,
      'Duplicate operation ID',
    ),
});
export type LegacyConnectorDefinitionSchema = z.output<typeof LegacyConnectorDefinitionSchema>;

export const ConnectorDefinitionSchema = z
  .union([LegacyConnectorDefinitionSchema, TransportDefinitionSchema])
  .refine(
    (definition) => jsonBytes(definition) <= MAX_DEFINITION_BYTES,
    `Definition exceeds ${MAX_DEFINITION_BYTES} bytes`,
  );
export type ConnectorDefinitionSchema = z.output<typeof ConnectorDefinitionSchema>;

/** A connector of the user's own. It serves accounts from its activation until it is saved again. */
export const ConnectorDraftSchema = z.strictObject({
  definition: z.union([LegacyConnectorDefinitionSchema, KeptDefinitionSchema]),
  revision: RevisionSchema,
  /** The digest of the definition, in the order of its schema. This is what the user approves. */
  hash: DigestSchema,
  active: z.boolean(),
  archived: z.boolean().optional(),
  updatedAt: z.iso.datetime(),
});
export type ConnectorDraftSchema = z.output<typeof ConnectorDraftSchema>;

export const ConnectorSaveSchema = z.strictObject({
  definition: ConnectorDefinitionSchema,
  /** 0 creates a connector. */
  expectedRevision: z.int().min(0),
});
export type ConnectorSaveSchema = z.output<typeof ConnectorSaveSchema>;

export const ConnectorSelectSchema = z.strictObject({ id: DraftIdSchema });

export const ConnectorActivateSchema = z.strictObject({
  id: DraftIdSchema,
  expectedRevision: RevisionSchema,
  hash: DigestSchema,
  confirm: z.literal(true),
});
export type ConnectorActivateSchema = z.output<typeof ConnectorActivateSchema>;

/** The connectors of the user's own. */
export const connectorDrafts = {
  'connectors.contract': {
    summary:
      'Discover the generic CLI/API definition in bounded sections. Compose definition + operation + parameter + response. All parameters and response types require user review and an actual trial; no secrets in definitions.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    input: z.strictObject({ section: z.enum(['definition', 'operation', 'parameter', 'response']) }),
    reply: FreeRecordSchema,
    errors: connectionErrors,
    examples: [
      call('connectors.contract', { section: 'definition' }),
      call('connectors.contract', { section: 'operation' }),
      call('connectors.contract', { section: 'parameter' }),
      call('connectors.contract', { section: 'response' }),
    ],
  },
  'connectors.drafts': {
    summary: 'List saved connector drafts and activation state, with revision-bound pagination.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPage,
    reply: z.strictObject({ drafts: z.array(FreeRecordSchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connectors.drafts', {})],
  },
  'connectors.draft': {
    summary:
      'Inspect the full generated connector definition, immutable hash, revision and activation state before reviewing or editing it.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: ConnectorSelectSchema,
    reply: FreeRecordSchema,
    errors: connectionErrors,
    examples: [call('connectors.draft', { id: 'github-review' })],
  },
  'connectors.save': {
    summary:
      'Create or revise a declarative connector draft. expectedRevision 0 creates, otherwise use its current revision. Common transports are cli and api. Read connectors.contract for authentication, typed operations, responses and write verification. User reviews exact definition before activation. No credentials or shell scripts in definitions. gh-rest is legacy compatibility. Saving always deactivates this definition and invalidates related approvals/checks. Read guides.read topic connector-creation first.',
    mutation: true,
    changes: 'shared',
    agents: 'allowed',
    shows: 'shared',
    input: z.strictObject({
      definition: FreeRecordSchema.describe(
        'Reviewed definition. Read connectors.contract sections for complete schemas; gh-rest legacy is also accepted.',
      ),
      expectedRevision: z.int().min(0),
    }),
    reply: FreeRecordSchema,
    errors: connectionErrors,
    examples: [
      call('connectors.save', {
        expectedRevision: 0,
        definition: {
          id: 'github-review',
          label: 'GitHub review',
          task: 'List open pull requests',
          transport: 'gh-rest',
          repository: 'example/project',
          operations: [{ id: 'open-pulls', description: 'List open pull requests, 25 per page', resource: 'pulls' }],
        },
      }),
    ],
  },
  'connectors.validate': {
    summary:
      'Validate a saved definition. Generic CLI/API validation is structural only (transportAvailable:null); connection and task trials prove runtime availability. Legacy gh-rest also checks installation. Does not authenticate, activate or grant access.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    input: ConnectorSelectSchema,
    reply: z.strictObject({
      valid: z.literal(true),
      transportAvailable: z.boolean().nullable(),
      verification: z.literal('structural').optional(),
    }),
    errors: connectionErrors,
    examples: [call('connectors.validate', { id: 'github-review' })],
  },
  'connectors.activate': {
    summary:
      'User-only activation of the exact reviewed draft hash and revision. Requires confirm:true. Makes it discoverable; it does not approve account access or pass the task trial.',
    mutation: true,
    agents: {
      refuse: 'Only the user can activate the exact reviewed connector definition in Connections or CLI.',
      everyone: true,
    },
    patience: LONG_WAIT_MS,
    input: ConnectorActivateSchema,
    reply: FreeRecordSchema,
    errors: connectionErrors,
    examples: [
      call('connectors.activate', { id: 'github-review', expectedRevision: 1, hash: '0'.repeat(64), confirm: true }),
    ],
  },
} as const satisfies Family;
