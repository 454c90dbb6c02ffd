import type { ConnectionSchema } from '../../contracts/connections/account.js';
import type { ConnectionReadSchema } from '../../contracts/connections/reads.js';
import type { Accounts } from '../accounts/accounts.js';
import { ConnectionReadError } from '../errors.js';
import type { GoogleAdapter, OutsideReader, ReadValue } from '../outside-adapters.js';
import type { CreatedConnectorReads } from './github/created-connector-reads.js';
import type { TransportConnectors } from './transport/transport-connectors.js';

/** Reads accounts of some connectors. */
export type AccountReader = Pick<OutsideReader, 'assert' | 'read'>;

/** Who serves the connectors that the user has described: programs and web services, and GitHub. */
export interface OwnTransports {
  readonly connectors: TransportConnectors;
  readonly github: CreatedConnectorReads;
}

export const ownTransport = ({ connectors, github }: OwnTransports, { connectorId }: ConnectionSchema) =>
  connectors.serves(connectorId) ? connectors : github;

export interface ReadingServices {
  readonly accounts: Accounts;
  readonly transports: OwnTransports;
  readonly google: GoogleAdapter | undefined;
}

/** Has each account read by who serves it. */
export class ConnectionReaders implements AccountReader {
  constructor(private readonly services: ReadingServices) {}

  assert(id: string, action: string, revision: number): Promise<void> | void {
    return this.#reader(action, id).assert(id, action, revision);
  }

  read(request: ConnectionReadSchema, signal?: AbortSignal): Promise<ReadValue> {
    return this.#reader(request.action, request.id).read(request, signal);
  }

  #reader(action: string, id: string): AccountReader {
    const { accounts, transports, google } = this.services;
    if (action === 'connector.read') return ownTransport(transports, accounts.get(id));
    if (!google) throw new ConnectionReadError('client-not-configured');
    return google.reader;
  }
}
