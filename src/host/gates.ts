import type { AgentStore } from '../agents/agent-store.js';
import { availableConnections, type Connections } from '../agents/connections.js';
import type { PiPlugins } from '../agents/global-resources.js';
import type { Marks } from '../agents/marks.js';
import type { VopraAdapter } from '../connections/vopra-adapter.js';
import { Refusal } from '../contracts/operation.js';
import type { Registry } from '../contracts/registry.js';
import type { Gate } from './dispatch.js';
import { failingFields } from './failing-fields.js';

export const inputFitsContract =
  ({ operations }: Registry): Gate =>
  (request) => {
    const contract = operations.get(request.operation);
    if (!contract) return;
    const { data, error } = contract.input.safeParse(request.input);
    if (error) throw new Refusal('INVALID_REQUEST', undefined, failingFields(error, 'input'));
    request.input = data;
  };

const mayOfferMore =
  /^agents\.(?!validate$|import\.preview$)|^(pi\.plugins|skills\.library)\.|^(global\.resources\.catalog|execution\.start)$/;

/** An agent without a selection gets what there is now; later that would include what nobody has chosen for it. */
export const agentsHaveSelections =
  (agents: AgentStore | undefined, plugins: PiPlugins, connections: Connections): Gate =>
  ({ operation }) =>
    agents && mayOfferMore.test(operation)
      ? plugins.inventory().then((installed) => {
          const enabled = installed.filter((plugin) => plugin.enabled).map(({ id }) => id);
          return agents.initializeResourceSelections(enabled, availableConnections(connections));
        })
      : undefined;

const worksInWorkspace =
  /^(agents|sessions|resources|syslog|devices\.snapshots)\.|^(execution\.start|settings\.update)$/;

export const workspaceStays =
  (marks: Marks): Gate =>
  ({ operation }) => {
    if (marks.switchingWorkspace && worksInWorkspace.test(operation)) {
      throw new Refusal('EXECUTION_BUSY', 'Workspace is changing. Retry after it is ready.');
    }
  };

/** No agent shows, hides or locks the windows. */
export const desktopIsTheUsers =
  (desktop: object | undefined): Gate =>
  ({ operation, call }) => {
    if (operation.startsWith('desktop.') && (!desktop || call.agent)) {
      const detail = 'Desktop operations require a direct user request in the desktop owner.';
      throw new Refusal('INVALID_REQUEST', detail);
    }
  };

export const vopraIsThere =
  (vopra: VopraAdapter | undefined): Gate =>
  ({ operation }) => {
    if (!vopra && operation.startsWith('vopra.')) throw new Refusal('VOPRA_CLI_UNAVAILABLE');
  };
