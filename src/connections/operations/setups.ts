import { connectionSetup } from '../../contracts/connections/setups.js';
import { serve } from '../../contracts/serve.js';
import { ConnectionSetups, type SetupServices } from '../connectors/setups/connection-setups.js';
import { AgentShare } from './agent-share.js';
import { pageOf, refusingInWords } from './answers.js';

export const setupHandlers = (services: SetupServices) => {
  const setups = new ConnectionSetups(services);
  const share = new AgentShare(
    (id) => setups.setups().some(({ id: known, state }) => known === id && (state === 'active' || state === 'paused')),
    'Ten setup guides that you have started are open. The user finishes one, or cancels it, before you start another one.',
  );
  return refusingInWords(
    serve(connectionSetup, {
      'connections.setup.start': (input, { agent }) => share.begin(agent?.agentId, input.id, () => setups.start(input)),
      'connections.setup.inspect': ({ id }) => setups.inspect(id),
      'connections.setup.update': (input) => setups.update(input),
      async 'connections.setup.list'({ connectionId, cursor }) {
        const { items, nextCursor } = pageOf(setups.setups(connectionId), { key: 'setups', cursor });
        return { setups: items, nextCursor };
      },
    }),
  );
};
