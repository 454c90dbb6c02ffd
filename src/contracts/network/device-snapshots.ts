import { z } from 'zod';
import { call } from '../connections/family.js';
import { distinctIds, UuidSchema } from '../identifiers.js';
import type { Inputs } from '../inputs.js';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { type DeviceField, deviceFields } from './device-fields.js';
import {
  onlineState,
  SnapshotAnswerSchema,
  SnapshotComparisonSchema,
  SnapshotDetailSchema,
  SnapshotDevicesSchema,
  SnapshotListSchema,
  snapshotBatch,
} from './device-records.js';
import { InstantSchema } from './interval.js';

const collection = { collectionId: UuidSchema };
const id = text(1, 200);
const cursor = text(0, 1_000).optional();

const field = z.enum(deviceFields);
const distinctFields = distinctIds(field, 'Name each field once');
const usualFields: DeviceField[] = ['mac', 'ipaddress', 'hostname', 'modelname', 'isonline'];
/** The time at which the service has last seen a device changes with every collection. */
const comparedFields = deviceFields.filter((name) => name !== 'timestamp');

export const snapshotInputs = {
  'devices.snapshots.query': z.strictObject({
    ...collection,
    deviceId: id.optional(),
    ipaddress: id.optional(),
    hostname: id.optional(),
    online: onlineState.optional(),
    where: z
      .array(
        z.strictObject({
          field,
          op: z.enum(['eq', 'ne', 'contains', 'prefix', 'gt', 'gte', 'lt', 'lte']),
          value: text(0, 200),
        }),
      )
      .max(8)
      .default([]),
    groupBy: distinctFields.max(2).default([]),
    fields: distinctFields.min(1).max(6).default(usualFields),
    cursor,
  }),
  'devices.snapshots.compare': z.strictObject({
    beforeId: UuidSchema,
    afterId: UuidSchema,
    deviceId: id.optional(),
    fields: distinctFields.min(1).max(20).default(comparedFields),
    cursor,
  }),
  'devices.snapshots.collect': z.strictObject({}),
  'devices.snapshots.inspect': z.strictObject(collection),
  'devices.snapshots.cancel': z.strictObject(collection),
  'devices.snapshots.list': z.strictObject({ sourceId: id.optional(), before: InstantSchema.optional(), cursor }),
  'devices.snapshots.devices': z.strictObject({ ...collection, online: onlineState.optional(), cursor }),
  'devices.snapshots.read': z.strictObject({ ...collection, deviceId: id, cursor }),
} as const satisfies Inputs;
export type SnapshotInput<Id extends keyof typeof snapshotInputs> = z.output<(typeof snapshotInputs)[Id]>;

const shared = {
  agents: 'allowed',
  shows: 'nothing',
  needs: ['workspace'],
  errors: ['EXECUTION_FAILED'],
  patience: 30_000,
} as const;

const common = [
  'A snapshot is the full inventory as the service returned it, with its 20 supported fields, saved in the workspace, never a difference. Collection runs torvek under the VOPRA sign-in of the application: no language model, shell or script takes part, and community credentials are never asked for.',
  'It is no fresh poll, no port counters, not all that the service knows, and no proof of a complete site. sourceId names the root address; group and scannedby are no sites. Collection time is not the time at which a device was seen: timestamp stays as returned, without a time zone, and sourceCoverage is always "unknown".',
  'Only complete batches can be read. A complete batch without devices is a valid inventory, not proof that there are none. Nothing expires; the history of syslog is kept apart.',
];
const cursorRule =
  'The cursor belongs to exactly this request: copy nextCursor unchanged, or restart without one. An altered cursor gives INVALID_REQUEST.';
const workerRule =
  'It has 20 seconds, two run at once, and it ends with the execution that asked. Narrow a question that takes too long. It never starts a collection.';

const ofOne = { collectionId: '<id>' };

/** The saved inventories of the network's devices. */
export const deviceSnapshots = {
  'devices.snapshots.query': {
    ...shared,
    mutation: false,
    summary:
      'Query any supported saved device fields with composable filters, projections or grouped counts; bounded results without recollection.',
    labels: [
      'Searching saved device inventory…',
      'Device inventory search finished',
      'Could not search device inventory',
    ],
    input: snapshotInputs['devices.snapshots.query'],
    reply: SnapshotAnswerSchema,
    constraints: [
      'Choose a complete batch with list or inspect. All filters and where conditions must hold. They compare the saved texts as they are, letter case included, and ranges by text order, never as numbers, versions, dates or addresses: "10.0.0.10" comes before "10.0.0.9". Values are never SQL.',
      'With groupBy the answer holds groups in the order of their fields and no items; otherwise groups is null and items come by device id. total counts matching records, on the first page only. A page has at most four.',
      'fields chooses up to six, and without it mac, ipaddress, hostname, modelname and isonline come. Values of more than 80 bytes are left out and named in omittedFields: they are not empty. Read the device, or for a group its representative, to see them.',
      'No match does not prove that a device is absent anywhere else than in this batch.',
      cursorRule,
      workerRule,
    ],
    examples: [call('devices.snapshots.query', ofOne)],
  },
  'devices.snapshots.compare': {
    ...shared,
    mutation: false,
    summary:
      'Compare selected fields of two complete same-source snapshots; return counts and changed device IDs/field names. No model computation or fresh collection.',
    labels: [
      'Comparing device inventories…',
      'Device inventory comparison finished',
      'Could not compare device inventories',
    ],
    input: snapshotInputs['devices.snapshots.compare'],
    reply: SnapshotComparisonSchema,
    constraints: [
      'Name two complete batches of the same known source, beforeId not newer than afterId. Comparing a batch with itself reports unchanged.',
      'Without fields, all but the inventory timestamp are compared; only changes within the selection count.',
      'counts cover all devices of either batch, or the one named, on the first page only. A page has at most four devices that are not unchanged, with changedFields and their state at both ends; query or read give the values.',
      'first-observed and not-observed are observations, no proof of installation, removal or outage; empty and "unknown" are values of the source. Nothing is said of duration, cause, or the time between.',
      cursorRule,
      workerRule,
    ],
    examples: [call('devices.snapshots.compare', { beforeId: '<older-id>', afterId: '<newer-id>' })],
  },
  'devices.snapshots.collect': {
    ...shared,
    summary:
      'Start deterministic torvek inventory collection into workspace SQLite; returns a collection ID immediately. No model call or device mutation.',
    mutation: true,
    changes: 'own',
    repeat: 'receipted',
    labels: [
      'Starting device inventory collection…',
      'Device collection request accepted',
      'Could not start device collection',
    ],
    input: snapshotInputs['devices.snapshots.collect'],
    reply: snapshotBatch,
    constraints: [
      ...common,
      'Give one idempotencyKey for each collection that is asked for, and use it again for retries, also after a restart: it returns its first batch, failed or interrupted included. A new key starts a new collection.',
      'The answer is the running batch: inspect its collectionId until it has ended. One collection runs at a time, for two minutes at most; cancel stops it. One that was cut off with the application is marked interrupted when the history is next used.',
      'At most 16 MiB and 50,000 devices. An inventory that is larger, malformed or partial publishes no device; all records become readable together.',
    ],
    examples: [`${call('devices.snapshots.collect', {})} --idempotency-key <new-key>`],
  },
  'devices.snapshots.inspect': {
    ...shared,
    summary: 'Inspect collection progress, device counts, scope and failure without returning inventory records.',
    mutation: false,
    labels: [
      'Checking device collection progress…',
      'Device collection status received',
      'Could not check device collection',
    ],
    input: snapshotInputs['devices.snapshots.inspect'],
    reply: snapshotBatch,
    constraints: common,
    examples: [call('devices.snapshots.inspect', ofOne)],
  },
  'devices.snapshots.cancel': {
    ...shared,
    summary: "Cancel this application's active collection; completed snapshots stay unchanged.",
    mutation: true,
    changes: 'own',
    input: snapshotInputs['devices.snapshots.cancel'],
    reply: snapshotBatch,
    constraints: [
      'It answers when the collection has stopped. Complete snapshots are never deleted, and work of another application is never cancelled.',
    ],
    examples: [call('devices.snapshots.cancel', ofOne)],
  },
  'devices.snapshots.list': {
    ...shared,
    summary: 'List historical collection batches, optionally by source and collection start time; four per page.',
    mutation: false,
    labels: [
      'Finding saved device inventories…',
      'Saved device inventories listed',
      'Could not list device inventories',
    ],
    input: snapshotInputs['devices.snapshots.list'],
    reply: SnapshotListSchema,
    constraints: [
      ...common,
      'The newest start comes first. before includes batches that started at that moment; it says nothing of the devices then.',
      'Failed and running batches are listed too: look at status and completedAt before choosing one, and never combine records of several batches into one observation.',
      'The cursor belongs to sourceId and before.',
    ],
    examples: [call('devices.snapshots.list', {})],
  },
  'devices.snapshots.devices': {
    ...shared,
    summary:
      'List device IDs and online/offline/unknown observations within one complete snapshot, optionally filtered by online state; eight per page.',
    mutation: false,
    input: snapshotInputs['devices.snapshots.devices'],
    reply: SnapshotDevicesSchema,
    constraints: [
      'Choose a complete batch with list or inspect. Pages hold ids and states; read gives the fields. With online, total counts that state alone.',
      'The cursor belongs to the filter: follow nextCursor to the end. A device that is not listed is not therefore offline.',
    ],
    examples: [call('devices.snapshots.devices', ofOne)],
  },
  'devices.snapshots.read': {
    ...shared,
    summary: 'Retrieve exact saved device JSON in bounded chunks after choosing a snapshot/device ID.',
    mutation: false,
    labels: ['Reading saved device details…', 'Saved device details read', 'Could not read device details'],
    input: snapshotInputs['devices.snapshots.read'],
    reply: SnapshotDetailSchema,
    constraints: [
      'Choose collectionId and deviceId with devices. Read only the devices that matter, never a whole inventory.',
      'content is a part of the JSON text: join all parts before parsing. sha256 and totalBytes are those of the whole text in UTF-8.',
      'The cursor belongs to batch and device; one of an earlier version of the application restarts from the first page.',
    ],
    examples: [call('devices.snapshots.read', { ...ofOne, deviceId: '<device-id>' })],
  },
} as const satisfies Family;
