import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { RevisionSchema } from './account.js';
import { call, connectionErrors, exampleId } from './family.js';

/** One attempt to sign in through a provider's own pages. */
export const ConnectionLoginSchema = z.strictObject({
  id: UuidSchema,
  connectionId: UuidSchema,
  state: z.enum([
    'starting',
    'waiting-user',
    'exchanging',
    'committing',
    'succeeded',
    'failed',
    'cancelled',
    'paused',
    'recovery-required',
  ]),
  code: z.enum([
    'none',
    'cancelled',
    'timeout',
    'denied',
    'authorization-failed',
    'identity-mismatch',
    'refresh-token-missing',
    'storage-failed',
    'connection-changed',
    'restart-required',
  ]),
  startedAt: z.iso.datetime(),
  updatedAt: z.iso.datetime(),
});
export type ConnectionLoginSchema = z.output<typeof ConnectionLoginSchema>;

/** No new attempt begins while the last one is in one of these states. */
export const activeLoginStates: readonly ConnectionLoginSchema['state'][] = [
  'starting',
  'waiting-user',
  'exchanging',
  'committing',
];

export const LoginStatusSchema = z.strictObject({
  login: ConnectionLoginSchema.nullable(),
  clientConfigured: z.boolean(),
  secureStorageAvailable: z.boolean(),
});
export type LoginStatusSchema = z.output<typeof LoginStatusSchema>;

export const ConnectionLoginInputSchema = z.strictObject({
  id: UuidSchema,
  expectedRevision: RevisionSchema,
  capabilities: z
    .array(z.enum(['gmail.read', 'calendar.read', 'drive.read']))
    .min(1)
    .max(3),
});
export type ConnectionLoginInputSchema = z.output<typeof ConnectionLoginInputSchema>;

export const ConnectionLoginSelectSchema = z.strictObject({ id: UuidSchema, loginId: UuidSchema.optional() });
export type ConnectionLoginSelectSchema = z.output<typeof ConnectionLoginSelectSchema>;

/** Signs accounts in through a provider's own pages. */
export const connectionSignIn = {
  'connections.login': {
    summary:
      'Start browser Google authorization for selected capabilities. Inspect durable status; no tokens or authorization URLs are returned.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    input: ConnectionLoginInputSchema,
    reply: LoginStatusSchema,
    errors: connectionErrors,
    examples: [call('connections.login', { id: exampleId.first, expectedRevision: 1, capabilities: ['gmail.read'] })],
  },
  'connections.login.status': {
    summary:
      'Inspect the latest login receipt and local prerequisites without network activity. Paused after restart requires a new login.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: ConnectionLoginSelectSchema,
    reply: LoginStatusSchema,
    errors: connectionErrors,
    examples: [call('connections.login.status', { id: exampleId.first })],
  },
  'connections.login.cancel': {
    summary: 'Cancel a specific login and discard uncommitted credentials.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    input: ConnectionLoginSelectSchema.required(),
    reply: LoginStatusSchema,
    errors: connectionErrors,
    examples: [call('connections.login.cancel', { id: exampleId.first, loginId: exampleId.second })],
  },
} as const satisfies Family;
