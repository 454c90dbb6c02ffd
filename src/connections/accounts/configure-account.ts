import type { ConnectionConfigureSchema } from '../../contracts/connections/account.js';
import { type Transports, transportOf } from '../transports.js';
import { requireOwnSettings } from './account-changes.js';
import type { Accounts } from './accounts.js';

export interface ConfiguringServices {
  readonly connections: Accounts;
  readonly transports: Transports;
}

/** Sets an account up, whoever serves it. */
export async function configureAccount(
  { connections, transports }: ConfiguringServices,
  request: ConnectionConfigureSchema,
): Promise<void> {
  const { connectorId } = connections.get(request.id);
  requireOwnSettings(connectorId, request);
  const transport = transportOf(transports, connectorId);
  await (transport.configure?.(request) ?? connections.configure(request));
  transport.release?.(request.id);
}
