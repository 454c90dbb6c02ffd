import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AgentStore, Marks, PiPlugins } from '../../agents/service.js';
import { availableConnections, type Connections } from '../../connections/service.js';
import { isAmong, type OperationId } from '../../contracts/catalogue.js';
import { VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import { Refusal } from '../../contracts/operation.js';
import { LOCK_FILE } from '../../kernel/folder-lock.js';
import { folderIdentity } from '../../kernel/workspace-mark.js';
import type { SettingsStore } from '../../settings/service.js';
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

/** Runs can be watched and stopped while an account is being removed. */
const whileRemoving: readonly OperationId[] = ['execution.cancel', 'execution.status', 'execution.output'];

export const connectionsStay =
  (marks: Marks): Gate =>
  ({ operation }) => {
    if (marks.removingConnection && !whileRemoving.includes(operation)) {
      throw new Refusal('EXECUTION_BUSY', 'Connection removal is in progress. Retry shortly.');
    }
  };

/** Where the data directory was, nothing is made in its place. */
export function dataStays(directory: string): Gate {
  const identity = folderIdentity(directory);
  return ({ operation }) => {
    if (folderIdentity(directory) === identity) return;
    if (isAmong(operation, ['desktop', 'app'])) return; // what is said of the application itself, and ends it
    if (existsSync(join(directory, LOCK_FILE))) return; // some network drives give folders new numbers now and then
    const message = `The data folder ${directory} is away. Put it back where it was, or quit and start again. Nothing was changed.`;
    throw new Refusal('STATE_UNREADABLE', message, [], { message, retryable: true });
  };
}

/** What comes after this gate finds the workspace folder as it is now. Without that folder, no agent asks for anything. */
export const workspaceReturns =
  (store: Pick<SettingsStore, 'hold'>): Gate =>
  ({ call }) => {
    const require = () => (call.agent ? store.hold.require() : undefined);
    return store.hold.follow()?.then(require) ?? require();
  };

export const workspaceStays =
  (marks: Marks): Gate =>
  ({ contract }) => {
    if (marks.switchingWorkspace && contract?.needs?.includes('workspace')) {
      throw new Refusal('EXECUTION_BUSY', 'Workspace is changing. Retry after it is ready.');
    }
  };

/** What is being collected belongs to whoever is signed in. */
export const vopraSessionStays =
  (collectors: readonly { isBusy(): boolean }[]): Gate =>
  ({ operation, input }) => {
    const ends =
      operation === 'vopra.auth.login' ||
      operation === 'vopra.auth.logout' ||
      (operation === 'connections.disconnect' && (input as { id: string }).id === VOPRA_CONNECTION_ID);
    if (ends && collectors.some((collector) => collector.isBusy())) {
      const detail = 'Wait for or cancel the device collection before changing the VOPRA session.';
      throw new Refusal('EXECUTION_BUSY', detail);
    }
  };
