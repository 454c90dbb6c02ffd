/*
 * Declares the operations that list, create, set up, sign in and remove a user's accounts,
 * together with the schemas that they alone need. Each entry ties an input to a reply and states
 * who may call it, and `satisfies Family` checks that shape while keeping the literal types. Apart
 * from remove and tools, every reply carries the account summary, whose schema drops unlisted
 * fields such as the session digest. Configure, remove, disconnect, saving a credential and
 * cancelling a connect all take an expected revision, so a caller needs a current summary before
 * it calls them.
 */
import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { connectionAccessStateSchema, RequestedCapabilitiesSchema } from './access.js';
import { ConnectionConfigureSchema, ConnectionCreateSchema, connectionSummarySchema } from './account.js';
import { CapabilityStatusSchema } from './connector.js';
import {
  call,
  connectionErrors,
  exampleId,
  FreeRecordSchema,
  nextCursor,
  selectOne,
  selectPage,
  selectPageOf,
  selectRevision,
  usersAccounts,
} from './family.js';

/**
 * One operation serves three views of an account, and the section picks which. A request with an
 * id alone gets the summary, because the default fills in the section during parsing.
 */
const ConnectionInspectSchema = selectPageOf({
  id: UuidSchema,
  section: z.enum(['summary', 'scopes', 'capabilities']).default('summary'),
});
/**
 * The form after parsing, in which section is always set. Code that handles the request needs no
 * fallback of its own, while a caller may still leave the section out.
 */
export type ConnectionInspectSchema = z.output<typeof ConnectionInspectSchema>;

/**
 * The optional fields are those that depend on the section. Their types alone would let any
 * mixture through, so the refinement below ties each one to its section. A new section has to be
 * added to both enums and to that rule, or its replies will be refused or go unchecked.
 */
const ConnectionViewSchema = z
  .strictObject({
    connection: connectionSummarySchema,
    section: z.enum(['summary', 'scopes', 'capabilities']),
    nextCursor,
    connectorAvailable: z.boolean().optional(),
    pluginEnabled: z.boolean().optional(),
    scopes: z.array(z.string()).optional(),
    capabilities: z.array(CapabilityStatusSchema).optional(),
  })
  .refine(({ section, nextCursor, connectorAvailable, pluginEnabled, scopes, capabilities }) => {
    // Counts the flags that are present, not those that are true: false counts as well. A summary
    // needs both and the other sections neither, so a count of 1 fails everywhere.
    const flags = [connectorAvailable, pluginEnabled].filter((flag) => flag !== undefined).length;
    // Each list must be there in its own section and absent in the others. An empty list counts as
    // there: section scopes with an empty scopes list passes, but without the list it fails, and
    // so it does with capabilities beside it. A summary is never paged, so its cursor must be
    // null, whereas the two lists may go on to a next page.
    return (
      flags === (section === 'summary' ? 2 : 0) &&
      (scopes !== undefined) === (section === 'scopes') &&
      (capabilities !== undefined) === (section === 'capabilities') &&
      (section !== 'summary' || nextCursor === null)
    );
  }, 'Fields must match the requested section');
/**
 * The form before parsing, since a reply is built first and checked afterwards. The builder may
 * therefore leave out the summary's authorizationGeneration, which parsing sets to 0.
 */
export type ConnectionViewSchema = z.input<typeof ConnectionViewSchema>;

/**
 * The id is optional because the caller may know only the service and what it needs there. With
 * several candidate accounts the id has to be given, as the operation's summary says. The agent is
 * required because the connection card is kept for it.
 */
const ConnectionConnectSchema = z.strictObject({
  id: UuidSchema.optional(),
  connectorId: text(1, 100),
  agentId: text(1, 100),
  capabilities: RequestedCapabilitiesSchema,
  label: text(1, 100).optional(),
});
/**
 * The parsed request. The id and the label may both be undefined here, so the handler has to
 * settle on an account before it can work with one.
 */
export type ConnectionConnectSchema = z.output<typeof ConnectionConnectSchema>;

/**
 * Tells the caller how far the connect has come and which operation does the sign-in. The
 * loginOperation is required in every phase, even in ready, so its presence does not mean that a
 * sign-in is still due: go by the phase.
 */
const ConnectionConnectedSchema = z.strictObject({
  connection: connectionSummarySchema,
  phase: z.enum(['needs-login', 'needs-approval', 'ready']),
  loginOperation: z.enum(['connections.login', 'vopra.auth.login', 'connections.session']),
  state: connectionAccessStateSchema,
});
/**
 * The form before parsing, as with the inspect reply. A wider stored account can be put in as the
 * connection, because the summary schema drops what it does not list, but an extra key beside the
 * four fields is refused.
 */
export type ConnectionConnectedSchema = z.input<typeof ConnectionConnectedSchema>;

/** What can be called on an account: of a connector of the user's own, of a mail account, of a database. */
const ConnectionToolsSchema = z.union([
  z.strictObject({
    repository: z.string().optional(),
    operations: z.array(FreeRecordSchema),
    auth: FreeRecordSchema.optional(),
    transport: z.string().optional(),
    writeParameters: FreeRecordSchema.optional(),
  }),
  z.strictObject({
    operations: z.array(z.string()),
    sendOperation: z.literal('mail.send'),
    sendUserOnly: z.literal(true),
  }),
  z.strictObject({ operations: z.array(z.string()), capability: z.literal('database.read') }),
]);
/**
 * The three shapes share only operations, and no common tag tells them apart. Look for
 * sendOperation to know a mail account and for capability to know a database; with neither it is
 * the first shape. Strictness keeps them separate: a database reply fails the first two because
 * they do not know capability. An object with nothing but an empty operations list passes as the
 * first shape, so the other two must carry their fixed fields.
 */
export type ConnectionToolsSchema = z.input<typeof ConnectionToolsSchema>;

/** The user's accounts, without their data. */
export const connections = {
  'connections.list': {
    summary: 'List saved connection summaries without credentials or network requests.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    labels: ['Finding connected accounts…', 'Connected accounts listed', 'Could not list connected accounts'],
    input: selectPage,
    reply: z.strictObject({ connections: z.array(connectionSummarySchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connections.list', {})],
  },
  'connections.inspect': {
    summary:
      'Inspect cached connection summary, granted scopes or capability evidence. Expired evidence is stale, not healthy.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    labels: [
      'Checking saved connection settings…',
      'Saved connection settings read',
      'Could not read connection settings',
    ],
    input: ConnectionInspectSchema,
    reply: ConnectionViewSchema,
    errors: connectionErrors,
    examples: [call('connections.inspect', { id: exampleId.first, section: 'capabilities' })],
  },
  'connections.create': {
    summary:
      'Create a signed-out connection with a caller-generated UUID. Identical create retries reuse the connection.',
    mutation: true,
    agents: usersAccounts,
    input: ConnectionCreateSchema,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.create', { id: exampleId.first, connectorId: 'standard-mail', label: 'Work' })],
  },
  'connections.configure': {
    summary:
      'Change label, enabled state or replace public configuration using expectedRevision. Discover allowed fields with connectors.inspect. Changed configuration invalidates authorization and checks; sign in again. Credentials cannot be set here.',
    mutation: true,
    changes: 'account',
    agents: 'allowed',
    shows: 'shared',
    input: ConnectionConfigureSchema,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.configure', { id: exampleId.first, expectedRevision: 1, enabled: false })],
  },
  'connections.remove': {
    summary:
      'User-only removal of an unused connection record. Requires confirmation and current revision; refuses VOPRA, any previously authorized account, or accounts referenced by setup guides. No provider account is deleted.',
    mutation: true,
    agents: usersAccounts,
    input: selectRevision.extend({ confirm: z.literal(true) }),
    reply: z.strictObject({ id: UuidSchema, removed: z.literal(true) }),
    errors: connectionErrors,
    examples: [call('connections.remove', { id: exampleId.second, expectedRevision: 1, confirm: true })],
  },
  'connections.check': {
    summary: 'Check the selected connection and inspect its current capabilities.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    labels: ['Checking connection access…', 'Connection check returned', 'Could not check connection access'],
    input: selectOne,
    reply: z.strictObject({ connection: connectionSummarySchema, capabilities: z.array(CapabilityStatusSchema) }),
    errors: connectionErrors,
    examples: [call('connections.check', { id: exampleId.first })],
  },
  'connections.session': {
    summary:
      'Verify the declared identity probe for a created CLI/API connector. Follow its authentication instructions or secure credential form. Never returns tokens. A changed identity clears app approval. Does not grant model access. Use connections.connect for the ordinary conversation flow.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    input: selectOne,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.session', { id: exampleId.second })],
  },
  'connections.disconnect': {
    summary:
      'Remove local authorization and credentials using expectedRevision. This does not revoke the grant at Google.',
    mutation: true,
    changes: 'user',
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    input: selectRevision,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.disconnect', { id: exampleId.first, expectedRevision: 1 })],
  },
  'connections.credential.save': {
    summary:
      'User-only secure credential entry. Supply through the connection form or CLI stdin, never model chat. Saving revokes old access and is not proof of authentication; Check sign-in next. Basic uses username:password; other secret modes use the token/key.',
    mutation: true,
    agents: {
      refuse: 'Enter credentials only in the secure connection form or user CLI stdin; never in chat.',
      everyone: true,
    },
    secret: true,
    patience: LONG_WAIT_MS,
    input: selectRevision.extend({ secret: text(1, 4_000) }),
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [
      call('connections.credential.save', { id: exampleId.second, expectedRevision: 1, secret: 'USER_STDIN_ONLY' }),
    ],
  },
  'connections.tools': {
    summary:
      "Inspect a created connector's operation, authentication and data contracts. Generic CLI/API calls use parameters; old gh-rest uses repository/number. resource pull/issue requires number; pulls/issues list open records, issues also includes GitHub pull requests. List operations return up to 25 metadata summaries with pageToken continuation; read a single pull/issue for body text. Repository returns id, full_name, html_url, description, private, default_branch, archived and visibility. Resources create-issue/update-issue/create-pull/update-pull/comment are writes: prepare through connections.changes.prepare, never connections.read. No data read or permission grant.",
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectOne,
    reply: ConnectionToolsSchema,
    errors: connectionErrors,
    examples: [call('connections.tools', { id: exampleId.second })],
  },
  'connections.connect': {
    summary:
      'Start Connect from a conversation or CLI. Reuse the only ready account for the requested capabilities, otherwise the only signed-in or saved account; if several candidates exist supply its id. Never create an account per Agent. Persist a connection card for agentId. Google sign-in opens the browser when needed. User confirms application-wide access in the card or connections.access.approve; never ask for passwords in chat.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    patience: LONG_WAIT_MS,
    input: ConnectionConnectSchema,
    reply: ConnectionConnectedSchema,
    errors: connectionErrors,
    examples: [
      call('connections.connect', {
        connectorId: 'standard-mail',
        agentId: 'create-agent',
        capabilities: ['mail.read'],
      }),
    ],
  },
  'connections.connect.cancel': {
    summary:
      'Cancel a pending Connect card and Google browser flow. Does not disconnect an already authorized account or revoke existing permission.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    input: selectRevision,
    reply: connectionSummarySchema,
    errors: connectionErrors,
    examples: [call('connections.connect.cancel', { id: exampleId.first, expectedRevision: 2 })],
  },
} as const satisfies Family;
