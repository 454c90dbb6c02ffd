import type { Connections } from './connections.js';

/** A user without accounts. */
export const noConnections: Connections = {
  list: () => [],
  connectors: () => [],
  applicationBindings: () => [],
  guidedTasks: () => [],
  inspect: (connectionId) => {
    throw new Error(`There is no account ${connectionId}.`);
  },
};
