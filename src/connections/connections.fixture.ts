import type { Connections } from './connections.js';

/** A user without accounts. */
export const noConnections: Connections = {
  list: () => [],
  connectors: () => [],
  applicationBindings: () => [],
  inspect: (connectionId) => {
    throw new Error(`There is no account ${connectionId}.`);
  },
};
