import { connectionSetup } from '../../contracts/connections/setups.js';
import { serve } from '../../contracts/serve.js';
import { ConnectionSetups, type SetupServices } from '../connectors/setups/connection-setups.js';
import { pageOf, refusingInWords } from './answers.js';

export const setupHandlers = (services: SetupServices) => {
  const setups = new ConnectionSetups(services);
  return refusingInWords(
    serve(connectionSetup, {
      'connections.setup.start': (input) => setups.start(input),
      'connections.setup.inspect': ({ id }) => setups.inspect(id),
      'connections.setup.update': (input) => setups.update(input),
      async 'connections.setup.list'({ connectionId, cursor }) {
        const { items, nextCursor } = pageOf(setups.setups(connectionId), { key: 'setups', cursor });
        return { setups: items, nextCursor };
      },
    }),
  );
};
