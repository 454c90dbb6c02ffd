import type { ConnectorSchema } from '../../contracts/connections/connector.js';
import { connectors as family } from '../../contracts/connections/connectors.js';
import { plugins } from '../../contracts/connections/plugins.js';
import { serve } from '../../contracts/serve.js';
import type { ConnectionStore } from '../accounts/connection-store.js';
import type { ConnectorPlugins } from '../accounts/plugins.js';
import { pageOf, refusingInWords } from './answers.js';

export const connectorHandlers = ({ connectionStore: store }: { readonly connectionStore: ConnectionStore }) =>
  refusingInWords(
    serve(family, {
      async 'connectors.list'({ cursor }) {
        const { items, nextCursor } = pageOf(store.connectors().map(withoutCapabilities), {
          key: 'connectors.list',
          cursor,
        });
        return { connectors: items, nextCursor };
      },
      async 'connectors.inspect'({ connectorId, cursor }) {
        const description = store.connectorDescription(connectorId);
        const connector = withoutCapabilities(description);
        const reading = { key: JSON.stringify(connector), cursor, beside: connector };
        const { items, nextCursor } = pageOf(description.capabilities, reading);
        return { connector, capabilities: items, nextCursor };
      },
    }),
  );

const withoutCapabilities = ({ capabilities, ...connector }: ConnectorSchema) => connector;

export const connectorPluginHandlers = ({ connectorPlugins }: { readonly connectorPlugins: ConnectorPlugins }) =>
  refusingInWords(
    serve(plugins, {
      'plugins.list': async () => ({ plugins: connectorPlugins.plugins() }),
      'plugins.inspect': async ({ id }) => connectorPlugins.plugin(id),
      'plugins.configure': (input) => connectorPlugins.pluginConfigure(input),
    }),
  );
