import type { VopraAdapter } from '../../connections/service.js';
import type { Call } from '../../contracts/call.js';
import { deviceSnapshots as family } from '../../contracts/network/device-snapshots.js';
import { Refusal } from '../../contracts/operation.js';
import { explaining, serve } from '../../contracts/serve.js';
import type { SettingsStore } from '../../settings/service.js';
import type { DeviceSnapshots } from '../service.js';

export interface SnapshotHandlerServices {
  readonly deviceSnapshots: DeviceSnapshots;
  readonly vopra: VopraAdapter;
  readonly store: Pick<SettingsStore, 'workspace'>;
}

const explain = (error: unknown): Refusal =>
  error instanceof Refusal
    ? error
    : new Refusal('EXECUTION_FAILED', 'Device history unavailable. Check workspace access.').because(error);

export const snapshotHandlers = ({ deviceSnapshots: snapshots, vopra, store }: SnapshotHandlerServices) => {
  /** Runs stay in the workspace in which they began. */
  const workspaceOf = ({ agent }: Call) => agent?.workspace ?? store.workspace();
  return explaining(
    explain,
    serve(family, {
      'devices.snapshots.query': (input, call) => snapshots.query(workspaceOf(call), input, call.signal),
      'devices.snapshots.compare': (input, call) => snapshots.compare(workspaceOf(call), input, call.signal),
      async 'devices.snapshots.collect'(_input, call) {
        const { agent, key, refuse } = call;
        if (!vopra.available()) return refuse('EXECUTION_FAILED', 'VOPRA integration unavailable.');
        if (key === undefined) {
          return refuse('INVALID_REQUEST', 'Supply a unique collection key; reuse it for retries.', ['idempotencyKey']);
        }
        return snapshots.collect(workspaceOf(call), `${agent?.executionId ?? 'user'}:${key}`, vopra);
      },
      'devices.snapshots.inspect': ({ collectionId }, call) => snapshots.inspect(workspaceOf(call), collectionId),
      'devices.snapshots.cancel': ({ collectionId }, call) => snapshots.cancel(workspaceOf(call), collectionId),
      'devices.snapshots.list': (input, call) => snapshots.list(workspaceOf(call), input),
      'devices.snapshots.devices': (input, call) => snapshots.devices(workspaceOf(call), input),
      'devices.snapshots.read': (input, call) => snapshots.read(workspaceOf(call), input),
    }),
  );
};
