import type { AgentStore, Marks, PiPlugins } from '../agents/service.js';
import { availableConnections, type Connections } from '../connections/service.js';
import { Refusal } from '../contracts/operation.js';
import type { Gate } from './dispatch.js';
import { failingFields } from './failing-fields.js';

export const inputFitsContract: Gate = (request) => {
  if (!request.contract) return;
  const { data, error } = request.contract.input.safeParse(request.input);
  if (error) throw new Refusal('INVALID_REQUEST', undefined, failingFields(error, 'input'));
  request.input = data;
};

/** An agent without a selection gets what there is now; later that would include what nobody has chosen for it. */
export const agentsHaveSelections =
  (agents: AgentStore, plugins: PiPlugins, connections: Connections): Gate =>
  ({ contract }) =>
    contract?.needs?.includes('selections')
      ? plugins.inventory().then(
          (installed) => {
            const enabled = installed.filter((plugin) => plugin.enabled).map(({ id }) => id);
            return agents.initializeResourceSelections(enabled, availableConnections(connections));
          },
          () => {}, // who asks for the packages is told; the selections can wait until they are readable again
        )
      : undefined;

export const workspaceStays =
  (marks: Marks): Gate =>
  ({ contract }) => {
    if (marks.switchingWorkspace && contract?.needs?.includes('workspace')) {
      throw new Refusal('EXECUTION_BUSY', 'Workspace is changing. Retry after it is ready.');
    }
  };

export const vopraIsOffered: Gate = ({ operation, contract }) => {
  if (!contract && operation.startsWith('vopra.')) throw new Refusal('VOPRA_CLI_UNAVAILABLE');
};
