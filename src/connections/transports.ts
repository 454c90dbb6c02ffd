import { CreatedConnectorReads } from './connectors/github/created-connector-reads.js';
import { TransportConnectors } from './connectors/transport/transport-connectors.js';
import { Databases } from './databases/databases.js';
import { StandardMail } from './mail/standard-mail.js';
import { type Transport, type TransportGround, unavailable } from './transport.js';
import { vopraTransport } from './vopra/vopra-transport.js';

/** Everybody who serves accounts. */
export const openTransports = (ground: TransportGround) => ({
  google: googleTransport(ground),
  connectors: new TransportConnectors(ground),
  github: new CreatedConnectorReads(ground),
  databases: new Databases(ground),
  mail: new StandardMail(ground),
  vopra: vopraTransport(ground),
});
export type Transports = ReturnType<typeof openTransports>;

export const transportOf = (transports: Transports, connectorId: string): Transport =>
  Object.values<Transport>(transports).find((transport) => transport.serves(connectorId)) ?? unavailable;

export function releaseOwner(transports: Transports, owner: string): void {
  for (const transport of Object.values<Transport>(transports)) transport.releaseOwner?.(owner);
}

export const closeTransports = async (transports: Transports): Promise<void> => {
  await Promise.all(Object.values<Transport>(transports).map((transport) => transport.close?.()));
};

const googleTransport = ({ google, accounts, credentials }: TransportGround): Transport => ({
  ...unavailable,
  serves: (connectorId) => connectorId === 'google-workspace',
  /** Accounts that outlive their adapter can be given up all the same. */
  async disconnect(id, expectedRevision) {
    await accounts.authorization(id, expectedRevision, null);
    await credentials.remove(id);
  },
  ...(google && {
    check: (id, signal) => google.reader.check(id, signal),
    disconnect: (id, expectedRevision) => google.signIns.disconnect(id, expectedRevision),
    configure: (request) => google.signIns.configure(request),
    forget: (id) => google.signIns.forget(id),
    close: () => google.reader.close(),
  }),
});
