import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { ApplicationConnectionGrantSchema, connectionSummarySchema, RevisionSchema } from './account.js';
import { call, connectionErrors, exampleId, selectOne, selectRevision, usersAccess } from './family.js';

/** What an agent is told to do next, by what stands in the way of using an account. */
export const accessGuidance = {
  unavailable: 'This connector is unavailable. Report the limitation; do not claim the account is ready.',
  'enable-integration':
    'Ask whether to resume this integration for all its accounts, then use plugins.configure and recheck state.',
  'enable-connection': 'Ask whether to resume this connection, then use connections.configure and recheck state.',
  'sign-in':
    'Offer to start connections.connect for this account and requested services. The user completes provider sign-in; never ask for a password in chat.',
  'review-permissions':
    'The account is signed in but lacks provider permission for requested services. Explain which services, offer connections.connect, and let the user approve them at the provider.',
  approve:
    'The account is signed in but app access is not approved for all requested services. Use connections.connect to show the Allow card. Explain that access and model sharing apply to all Agents and configured profiles; the user chooses Allow.',
  none: 'Authentication and application approval cover these services. Continue the task; live service availability and execution access are checked separately. Do not request approval again.',
} as const;
export type AccessStep = keyof typeof accessGuidance;

/** Whether agents can use some capabilities of an account. */
export const connectionAccessStateSchema = z.strictObject({
  authenticated: z.boolean(),
  approved: z.boolean(),
  ready: z.boolean(),
  enabled: z.boolean(),
  pluginEnabled: z.boolean(),
  capabilities: z.array(z.string()),
  missingPermissions: z.array(z.string()),
  missingApproval: z.array(z.string()),
  nextAction: z.enum(Object.keys(accessGuidance) as [AccessStep, ...AccessStep[]]),
  guidance: z.string(),
});
export type connectionAccessStateSchema = z.output<typeof connectionAccessStateSchema>;

/** The capabilities that a caller names. Whether the connector has them is not known yet. */
export const RequestedCapabilitiesSchema = z.array(text(1, 100)).min(1).max(50);

const ConnectionAccessSchema = z.strictObject({
  id: UuidSchema,
  revision: RevisionSchema,
  notice: z.string(),
  /** Whether agents can use anything of the account. */
  active: z.boolean(),
  grant: ApplicationConnectionGrantSchema.nullable(),
  ...connectionAccessStateSchema.shape,
});
export type ConnectionAccessSchema = z.output<typeof ConnectionAccessSchema>;

export const APPLICATION_CONNECTION_NOTICE =
  'Allow this application to access the selected services. Each Agent must also be assigned this account and its capabilities in Agent Settings before it can use the data with its configured model provider. New accounts are not automatically assigned to Agents. Revoke here to stop subsequent access; already transmitted data cannot be recalled.';

/** What the user lets all agents do with an account. */
export const connectionAccess = {
  'connections.access.status': {
    summary:
      'Inspect authenticated (saved provider login), approved (current app grant covers requested capabilities), ready (both plus provider scopes and enabled state), missingPermissions/missingApproval and typed nextAction/guidance. Pass task capabilities explicitly. Default: pending Connect request, saved grant, then connector services. Paused accounts can remain authenticated and approved but not ready. Cached metadata only, no live provider check. Use connections.connect to guide sign-in or show user Allow; never approve for the user.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectOne.extend({ capabilities: RequestedCapabilitiesSchema.optional() }),
    reply: ConnectionAccessSchema,
    errors: connectionErrors,
    examples: [call('connections.access.status', { id: exampleId.first })],
  },
  'connections.access.approve': {
    summary:
      'User-only confirmation granting selected services to all application Agents and model profiles. First inspect access.status and account scopes. Requires current revision and confirm:true. Does not expand provider scopes.',
    mutation: true,
    agents: usersAccess,
    input: selectRevision.extend({ capabilities: RequestedCapabilitiesSchema, confirm: z.literal(true) }),
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [
      call('connections.access.approve', {
        id: exampleId.first,
        expectedRevision: 2,
        capabilities: ['mail.read'],
        confirm: true,
      }),
    ],
  },
  'connections.access.revoke': {
    summary:
      'User-only revocation of application-wide data access. Blocks subsequent Agent access; provider login is retained and transmitted data cannot be recalled.',
    mutation: true,
    agents: usersAccess,
    input: selectRevision,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.access.revoke', { id: exampleId.first, expectedRevision: 3 })],
  },
} as const satisfies Family;
