import { connectionChanges } from '../../contracts/connections/changes.js';
import { serve } from '../../contracts/serve.js';
import { type ChangingServices, ConnectionChanges } from '../connectors/changes.js';
import { pageOf, refusingInWords } from './answers.js';

export const changeHandlers = (services: ChangingServices) => {
  const changes = new ConnectionChanges(services);
  return refusingInWords(
    serve(connectionChanges, {
      'connections.changes.prepare': (input) => changes.prepare(input),
      'connections.changes.execute': (input, _refuse, { signal }) => changes.execute(input, signal),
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
