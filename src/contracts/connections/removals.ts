import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { call, connectionErrors, exampleId, usersAccounts } from './family.js';
import { DraftIdSchema } from './transport-definition.js';

/** An account, a request for one, or a connector of the user's own. */
export const RemovalTargetSchema = z.strictObject({
  id: z.union([UuidSchema, DraftIdSchema]),
  kind: z.enum(['connection', 'creation', 'connector']),
});
export type RemovalTargetSchema = z.output<typeof RemovalTargetSchema>;

export const RemovalPreviewSchema = z.strictObject({
  ...RemovalTargetSchema.shape,
  label: z.string(),
  /** The digest of all that the removal depends on. The user agrees to this and nothing else. */
  impact: DigestSchema,
  agents: z
    .array(z.strictObject({ id: z.string(), name: z.string(), revision: z.number(), removeConnector: z.boolean() }))
    .max(20),
  /** The schedules that will be paused. */
  schedules: z.array(z.strictObject({ id: z.string(), name: z.string() })).max(20),
  blocker: z.string().nullable(),
});
export type RemovalPreviewSchema = z.output<typeof RemovalPreviewSchema>;

export const RemovalCommitSchema = z.strictObject({
  ...RemovalTargetSchema.shape,
  impact: z.string().length(64),
  confirm: z.literal(true),
});
export type RemovalCommitSchema = z.output<typeof RemovalCommitSchema>;

/** Removes an account, a request for one, or a connector of the user's own, with what hangs on it. */
export const connectionRemoval = {
  'connections.removal.preview': {
    summary:
      'Preview removal and affected Agents/schedules in the current workspace. Active work blocks removal. No mutation.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: RemovalTargetSchema,
    reply: RemovalPreviewSchema,
    errors: connectionErrors,
    examples: [call('connections.removal.preview', { id: exampleId.second, kind: 'connection' })],
  },
  'connections.removal.commit': {
    summary:
      'User-only confirmed removal using the exact preview impact hash. Disconnect the account, remove Agent assignments, disable its connector on Agents when the last account is removed, and pause affected schedules. Preserve historical source restrictions, results and shared definitions. Creation removal only cancels that setup. Connector removal archives an unused custom definition; attached accounts, active setups and Agent use must be removed first. VOPRA uses disconnect instead.',
    mutation: true,
    agents: usersAccounts,
    patience: LONG_WAIT_MS,
    input: RemovalCommitSchema,
    reply: z.strictObject({ id: z.string(), removed: z.literal(true) }),
    errors: connectionErrors,
    examples: [
      call('connections.removal.commit', {
        id: exampleId.second,
        kind: 'connection',
        impact: 'a'.repeat(64),
        confirm: true,
      }),
    ],
  },
} as const satisfies Family;
