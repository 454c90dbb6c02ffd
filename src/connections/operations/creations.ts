import { type CreationSchema, connectionCreation } from '../../contracts/connections/creations.js';
import { serve } from '../../contracts/serve.js';
import { CreationRequests } from '../connectors/creations/creation-requests.js';
import { inspectCreation } from '../connectors/creations/inspect-creation.js';
import { ConnectionSetups, type SetupServices } from '../connectors/setups/connection-setups.js';
import { AgentShare } from './agent-share.js';
import { pageOf, refusingInWords } from './answers.js';

export const creationHandlers = (services: SetupServices) => {
  const requests = new CreationRequests(services.connectionStore);
  const setups = new ConnectionSetups(services);
  const share = new AgentShare((id) => {
    const request = requests.creations().find((creation) => creation.id === id);
    return request !== undefined && request.state !== 'cancelled' && !setups.isComplete(request.setupId);
  }, 'Ten connection requests that you have started are open. Finish one, or cancel it with connections.creation.update and the state "cancelled".');
  const inspect = (creation: CreationSchema) => inspectCreation({ ...services, setups }, creation);
  return refusingInWords(
    serve(connectionCreation, {
      'connections.creation.start': async (input, { agent }) =>
        inspect(await share.begin(agent?.agentId, input.id, () => requests.startCreation(input))),
      'connections.creation.update': async (input) => inspect(await requests.updateCreation(input)),
      'connections.creation.inspect': async ({ id }) => inspect(requests.creation(id)),
      async 'connections.creation.list'({ cursor }) {
        const { items, nextCursor } = pageOf(requests.creations(), { key: 'connections.creation.list', cursor });
        return { creations: items, nextCursor };
      },
    }),
  );
};
