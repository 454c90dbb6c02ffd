import type { ConnectionConfigureSchema } from '../../contracts/connections/account.js';
import type { ConnectorSecrets } from '../connector-secrets.js';
import { type Transports, transportOf } from '../transports.js';
import { hasSettings, requireOwnSettings } from './account-changes.js';
import type { Accounts } from './accounts.js';

export interface ConfiguringServices {
  readonly connections: Accounts;
  readonly transports: Transports;
  readonly connectorSecrets: Pick<ConnectorSecrets, 'remove'>;
}

/** Sets an account up, whoever serves it. */
export async function configureAccount(
  { connections, transports, connectorSecrets }: ConfiguringServices,
  request: ConnectionConfigureSchema,
  { byAgent }: { byAgent: boolean },
): Promise<void> {
  const { id, expectedRevision, databaseConfiguration } = request;
  const account = connections.get(id);
  requireOwnSettings(account.connectorId, request);
  const moves = databaseConfiguration && !hasSettings({ ...account, databaseConfiguration }, account);
  // The next test of the sign-in would send the password to whatever server an agent has named.
  if (byAgent && moves && account.revision === expectedRevision) await connectorSecrets.remove(id);

  const transport = transportOf(transports, account.connectorId);
  await (transport.configure?.(request) ?? connections.configure(request));
  transport.release?.(id);
}
