import { isDeepStrictEqual } from 'node:util';
import type {
  ConnectionConfigureSchema,
  ConnectionCreateSchema,
  ConnectionSchema,
} from '../../contracts/connections/account.js';
import type { ConfigurationSchema, ConnectorSchema } from '../../contracts/connections/connector.js';
import { mailConnector } from '../../contracts/connections/mail.js';
import { ConnectionError } from '../errors.js';

/** The fields that a change sets; the account keeps the others. */
export type AccountChange = Partial<ConnectionSchema>;
type Settings = Pick<ConnectionSchema, 'configuration' | 'databaseConfiguration' | 'mailConfiguration'>;

/** Whatever was approved or checked until now no longer counts. */
const newGeneration = ({ authorizationGeneration }: ConnectionSchema) => ({
  authorizationGeneration: authorizationGeneration + 1,
  applicationGrant: null,
  evidence: [],
});

const signedOut = (account: ConnectionSchema) =>
  ({ ...newGeneration(account), auth: 'needs-login', grantedScopes: [] }) satisfies AccountChange;

/** Refuses settings that the connector does not have. Without a map, an account has none of its fields. */
export function requireConfiguration(connector: ConnectorSchema | undefined, values: ConfigurationSchema = {}): void {
  if (!connector) throw new ConnectionError('connector-unavailable');
  const { configurationFields: fields = [] } = connector;
  const given = new Map(Object.entries(values));
  const isKnown = [...given.keys()].every((key) => fields.some((field) => field.key === key));
  const isComplete = fields.every(({ key, required, choices }) => {
    const value = given.get(key);
    return value ? (choices?.includes(value) ?? true) : !required;
  });
  if (!isKnown || !isComplete) throw new ConnectionError('invalid-configuration');
}

/** Mail settings belong to mail accounts, and those of a database to accounts of its own engine. */
export function requireOwnSettings(connectorId: string, { mailConfiguration, databaseConfiguration }: Settings): void {
  const isForeign =
    (mailConfiguration && connectorId !== mailConnector.id) ||
    (databaseConfiguration && connectorId !== `sql-${databaseConfiguration.engine}`);
  if (isForeign) throw new ConnectionError('invalid-configuration');
}

/** Whether a request for a new account asks for one that is there already. */
export const isAsAsked = (
  account: ConnectionSchema,
  { label, connectorId, ...settings }: ConnectionCreateSchema,
): boolean => account.label === label && account.connectorId === connectorId && hasSettings(account, settings);

const hasSettings = (account: Settings, settings: Settings): boolean =>
  isDeepStrictEqual(settingsOf(account), settingsOf(settings));
const settingsOf = ({ configuration = {}, databaseConfiguration, mailConfiguration }: Settings) => ({
  configuration,
  databaseConfiguration,
  mailConfiguration,
});

export function configured(
  account: ConnectionSchema,
  connector: ConnectorSchema | undefined,
  request: Omit<ConnectionConfigureSchema, 'id' | 'expectedRevision'>,
): AccountChange {
  const { label = account.label, enabled = account.enabled, ...settings } = request;
  requireOwnSettings(account.connectorId, settings);
  if (settings.configuration) requireConfiguration(connector, settings.configuration);
  const changes = (name: keyof Settings) =>
    settings[name] !== undefined && !hasSettings({ [name]: account[name] }, { [name]: settings[name] });

  const isMail = changes('mailConfiguration');
  const isDatabase = changes('databaseConfiguration');
  const isMap = changes('configuration');
  return {
    ...(isMail && { mailConfiguration: settings.mailConfiguration }),
    ...(isDatabase && { databaseConfiguration: settings.databaseConfiguration }),
    ...(isMap && { configuration: settings.configuration }),
    ...((isMail || isDatabase || isMap) && signedOut(account)),
    ...((isMail || isDatabase) && { sessionIdentity: null }),
    ...((isMail || isMap) && { checkedConnectorVersion: null }),
    ...(enabled !== account.enabled && { evidence: [] }),
    label,
    enabled,
  };
}

/** What the service says of the session. Repeating what is known changes nothing and keeps every approval. */
export function reconciled(
  account: ConnectionSchema,
  identity: string | null,
  scopes: readonly string[],
): AccountChange | undefined {
  const auth = scopes.length > 0 ? 'authorized' : 'needs-login';
  const { sessionIdentity, grantedScopes } = account;
  if (sessionIdentity === identity && account.auth === auth && isDeepStrictEqual(grantedScopes, [...scopes]))
    return undefined;
  return { ...newGeneration(account), sessionIdentity: identity, auth, grantedScopes: [...scopes] };
}

/** What its owner says of the sign-in; null signs out. */
export const authorized = (
  account: ConnectionSchema,
  scopes: readonly string[] | null,
  accountEmail = account.accountEmail,
  identity = account.sessionIdentity,
): AccountChange => ({
  ...newGeneration(account),
  auth: scopes ? 'authorized' : 'needs-login',
  grantedScopes: [...new Set(scopes)],
  ...(accountEmail !== undefined && { accountEmail }),
  ...(identity !== undefined && { sessionIdentity: identity }),
});

/** A connector that was described anew: nobody has approved its accounts for that yet. */
export const withNewConnector = (account: ConnectionSchema, updatedAt: string): ConnectionSchema => ({
  ...account,
  ...newGeneration(account),
  revision: account.revision + 1,
  updatedAt,
});
