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
export function agentsHaveSelections(agents: AgentStore, plugins: PiPlugins, connections: Connections): Gate {
  const choose = async () => {
    if (!(await agents.lackResourceSelections())) return;
    const installed = await plugins.inventory().catch(() => undefined);
    if (!installed) return; // who asks for the packages is told; the selections can wait until they are readable again
    const enabled = installed.filter((plugin) => plugin.enabled).map(({ id }) => id);
    await agents.initializeResourceSelections(enabled, availableConnections(connections));
  };
  return ({ contract }) => (contract?.needs?.includes('selections') ? choose() : undefined);
}

/** What runs can be watched and stopped meanwhile. */
export const connectionsStay =
  (marks: Marks): Gate =>
  ({ operation }) => {
    if (marks.removingConnection && !/^execution\.(cancel|status|output)$/.test(operation)) {
      throw new Refusal('EXECUTION_BUSY', 'Connection removal is in progress. Retry shortly.');
    }
  };

export const workspaceStays =
  (marks: Marks): Gate =>
  ({ contract }) => {
    if (marks.switchingWorkspace && contract?.needs?.includes('workspace')) {
      throw new Refusal('EXECUTION_BUSY', 'Workspace is changing. Retry after it is ready.');
    }
  };
