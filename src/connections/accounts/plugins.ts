import type { z } from 'zod';
import {
  PluginConfigureSchema,
  type PluginEntrySchema,
  type PluginStateSchema,
} from '../../contracts/connections/plugins.js';
import { ConnectionError } from '../errors.js';
import type { ConnectionState, ConnectionStore } from './connection-store.js';

/** A package that nobody has switched yet is on. */
const stateOf = ({ plugins }: ConnectionState, id: string): PluginStateSchema =>
  plugins.find((plugin) => plugin.id === id) ?? { id, enabled: true, revision: 1 };

export const isPluginEnabled = (state: ConnectionState, id: string): boolean => stateOf(state, id).enabled;

/** The packages of connectors, which the user switches on and off as a whole. */
export class ConnectorPlugins {
  constructor(private readonly store: ConnectionStore) {}

  plugins(): PluginEntrySchema[] {
    const connectors = this.store.connectors();
    return [...new Set(connectors.map(({ pluginId }) => pluginId))].map((id) => {
      const members = connectors.filter(({ pluginId }) => pluginId === id).map((connector) => connector.id);
      const isBundled = members.some((connector) => this.store.isBuiltIn(connector));
      return { ...stateOf(this.store.state, id), source: isBundled ? 'bundled' : 'created', connectors: members };
    });
  }

  plugin(id: string): PluginEntrySchema {
    const found = this.plugins().find((plugin) => plugin.id === id);
    if (!found) throw new ConnectionError('connector-unavailable');
    return found;
  }

  /** What was checked with the accounts of the package before does not count any more. Their approvals stay. */
  async pluginConfigure(input: z.input<typeof PluginConfigureSchema>): Promise<PluginStateSchema> {
    const { id, enabled, expectedRevision } = PluginConfigureSchema.parse(input);
    const next = { id, enabled, revision: expectedRevision + 1 };
    await this.store.change((state) => {
      const members = this.plugin(id).connectors;
      if (stateOf(state, id).revision !== expectedRevision) throw new ConnectionError('conflict');
      const updatedAt = this.store.timestamp();
      return {
        plugins: [...state.plugins.filter((plugin) => plugin.id !== id), next],
        connections: state.connections.map((account) =>
          members.includes(account.connectorId)
            ? { ...account, evidence: [], revision: account.revision + 1, updatedAt }
            : account,
        ),
      };
    });
    return next;
  }
}
