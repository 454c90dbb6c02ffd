import { type ConnectionViewSchema, connections as family } from '../../contracts/connections/connections.js';
import { activeLoginStates } from '../../contracts/connections/sign-in.js';
import { serve } from '../../contracts/serve.js';
import { summaryOf } from '../accounts/accounts.js';
import { type ConfiguringServices, configureAccount } from '../accounts/configure-account.js';
import { type ConnectingServices, connectAccount } from '../accounts/connect-account.js';
import { ConnectionError } from '../errors.js';
import { transportOf } from '../transports.js';
import { pageOf, refusingInWords } from './answers.js';

export const connectionHandlers = (services: ConnectingServices & ConfiguringServices) => {
  const { connections, transports, google } = services;
  const transportFor = (id: string) => transportOf(transports, connections.get(id).connectorId);
  const summaryAfter = async (id: string, work: Promise<unknown>) => {
    await work;
    return summaryOf(connections.get(id));
  };

  return refusingInWords(
    serve(family, {
      async 'connections.list'({ cursor }) {
        const { items, nextCursor } = pageOf(connections.list().map(summaryOf), { key: 'connections.list', cursor });
        return { connections: items, nextCursor };
      },
      async 'connections.inspect'({ id, section, cursor }): Promise<ConnectionViewSchema> {
        const account = connections.inspect(id);
        const connection = summaryOf(account);
        if (section === 'summary') {
          if (cursor) throw new ConnectionError('conflict');
          const { connectorAvailable, pluginEnabled } = account;
          return { connection, section, connectorAvailable, pluginEnabled, nextCursor: null };
        }
        const reading = { key: `${id}:${account.revision}:${section}`, cursor, beside: connection };
        if (section === 'scopes') {
          const { items, nextCursor } = pageOf(account.grantedScopes, reading);
          return { connection, section, scopes: items, nextCursor };
        }
        const { items, nextCursor } = pageOf(account.capabilities, reading);
        return { connection, section, capabilities: items, nextCursor };
      },
      'connections.create': async (input) => summaryOf(await connections.create(input)),
      'connections.configure': (input) => summaryAfter(input.id, configureAccount(services, input)),
      async 'connections.remove'({ id, expectedRevision }) {
        const transport = transportFor(id);
        const removed = await connections.removeUnused(id, expectedRevision);
        await transport.forget?.(id);
        return removed;
      },
      async 'connections.check'({ id }, { signal }) {
        const connection = await summaryAfter(id, transportFor(id).check(id, signal));
        return { connection, capabilities: [...connections.inspect(id).capabilities] };
      },
      'connections.session': ({ id }, { signal }) => summaryAfter(id, transportFor(id).signIn(id, signal)),
      'connections.disconnect': ({ id, expectedRevision }) =>
        summaryAfter(id, transportFor(id).disconnect(id, expectedRevision)),
      'connections.credential.save': ({ id, expectedRevision, secret }) =>
        summaryAfter(id, transportFor(id).saveSecret(id, expectedRevision, secret)),
      'connections.tools': async ({ id }) => transportFor(id).tools(id),
      'connections.connect': (input, { signal }) => connectAccount(services, input, signal),
      async 'connections.connect.cancel'({ id, expectedRevision }) {
        const account = await connections.requestConnect(id, expectedRevision, null);
        const login = account.connectorId === 'google-workspace' ? (await google?.signIns.status(id))?.login : null;
        if (login && activeLoginStates.includes(login.state)) await google?.signIns.cancel(id, login.id);
        return summaryOf(connections.get(id));
      },
    }),
  );
};
