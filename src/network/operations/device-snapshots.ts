import type { VopraAdapter } from '../../connections/service.js';
import type { Call } from '../../contracts/call.js';
import { deviceSnapshots as family } from '../../contracts/network/device-snapshots.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import type { SettingsStore } from '../../settings/service.js';
import type { DeviceSnapshots } from '../service.js';

export interface SnapshotHandlerServices {
  readonly deviceSnapshots: DeviceSnapshots;
  readonly vopra: VopraAdapter;
  readonly store: Pick<SettingsStore, 'workspace'>;
}

const explain = (cause: unknown): never => {
  if (cause instanceof Refusal) throw cause;
  throw new Refusal('EXECUTION_FAILED', 'Device history unavailable. Check workspace access.').because(cause);
};

export const snapshotHandlers = ({ deviceSnapshots: snapshots, vopra, store }: SnapshotHandlerServices) => {
  /** Runs stay in the workspace in which they began. */
  const workspaceOf = ({ agent }: Call) => agent?.workspace ?? store.workspace();
  return serve(family, {
    'devices.snapshots.query': (input, _refuse, call) =>
      snapshots.query(workspaceOf(call), input, call.signal).catch(explain),
    'devices.snapshots.compare': (input, _refuse, call) =>
      snapshots.compare(workspaceOf(call), input, call.signal).catch(explain),
    async 'devices.snapshots.collect'(_input, refuse, call) {
      const { agent, key } = call;
      if (!vopra.available()) return refuse('EXECUTION_FAILED', 'VOPRA integration unavailable.');
      if (key === undefined) {
        return refuse('INVALID_REQUEST', 'Supply a unique collection key; reuse it for retries.', ['idempotencyKey']);
      }
      return snapshots.collect(workspaceOf(call), `${agent?.executionId ?? 'user'}:${key}`, vopra).catch(explain);
    },
    'devices.snapshots.inspect': ({ collectionId }, _refuse, call) =>
      snapshots.inspect(workspaceOf(call), collectionId).catch(explain),
    'devices.snapshots.cancel': ({ collectionId }, _refuse, call) =>
      snapshots.cancel(workspaceOf(call), collectionId).catch(explain),
    'devices.snapshots.list': (input, _refuse, call) => snapshots.list(workspaceOf(call), input).catch(explain),
    'devices.snapshots.devices': (input, _refuse, call) => snapshots.devices(workspaceOf(call), input).catch(explain),
    'devices.snapshots.read': (input, _refuse, call) => snapshots.read(workspaceOf(call), input).catch(explain),
  });
};
