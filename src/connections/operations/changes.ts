import { connectionChanges } from '../../contracts/connections/changes.js';
import { serve } from '../../contracts/serve.js';
import { type ChangingServices, ConnectionChanges } from '../connectors/changes.js';
import { AgentShare } from './agent-share.js';
import { pageOf, refusingInWords } from './answers.js';

export const changeHandlers = (services: ChangingServices) => {
  const changes = new ConnectionChanges(services);
  const share = new AgentShare(
    (id) => changes.changes().some((change) => change.id === id && change.state === 'prepared'),
    'Ten changes that you have prepared wait for the user. Ask the user to review them before you prepare another one.',
  );
  return refusingInWords(
    serve(connectionChanges, {
      'connections.changes.prepare': (input, { agent }) =>
        share.begin(agent?.agentId, input.id, () => changes.prepare(input)),
      'connections.changes.execute': (input, { signal }) => changes.execute(input, signal),
      'connections.changes.inspect': async ({ id }) => changes.change(id),
      async 'connections.changes.list'({ connectionId, cursor }) {
        const { items, nextCursor } = pageOf(changes.changes(connectionId), {
          key: 'connections.changes.list',
          cursor,
        });
        return { changes: items, nextCursor };
      },
    }),
  );
};
