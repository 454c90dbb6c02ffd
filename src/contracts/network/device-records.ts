import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';

export const onlineState = z.enum(['online', 'offline', 'unknown']);
export type onlineState = z.output<typeof onlineState>;

const id = z.string().min(1).max(200);
const amount = z.int().min(0);

/** One collection of the inventory, whatever became of it. */
export const snapshotBatch = z.strictObject({
  torvekVersion: z.string(),
  contractVersion: z.literal(1),
  collectionId: UuidSchema,
  sourceId: id.nullable(),
  startedAt: z.string(),
  completedAt: z.string().nullable(),
  status: z.enum(['running', 'complete', 'failed', 'cancelled', 'interrupted']),
  deviceCount: amount,
  online: amount,
  offline: amount,
  unknown: amount,
  error: z.string().nullable(),
  fields: z.array(z.string()),
  sourceCoverage: z.literal('unknown'),
  timeBasis: z.literal('collection-time; inventory timestamp preserved without inferred timezone'),
});
export type snapshotBatch = z.output<typeof snapshotBatch>;

const page = { nextCursor: z.string().nullable(), complete: z.boolean() };
const texts = z.array(z.string());
/** Values that are too long for a page are named instead. */
const shown = { values: z.record(z.string(), z.string()), omittedFields: texts };

export const SnapshotListSchema = z.strictObject({ items: z.array(snapshotBatch), ...page });
export type SnapshotListSchema = z.output<typeof SnapshotListSchema>;

export const SnapshotDevicesSchema = z.strictObject({
  collectionId: z.string(),
  total: amount,
  items: z.array(z.strictObject({ deviceId: z.string(), online: onlineState })),
  ...page,
});
export type SnapshotDevicesSchema = z.output<typeof SnapshotDevicesSchema>;

export const SnapshotDetailSchema = z.strictObject({
  collectionId: z.string(),
  deviceId: z.string(),
  content: z.string(),
  totalBytes: amount,
  sha256: z.string(),
  ...page,
});
export type SnapshotDetailSchema = z.output<typeof SnapshotDetailSchema>;

export const SnapshotAnswerSchema = z.strictObject({
  collectionId: z.string(),
  total: amount.nullable(),
  groups: z.array(z.strictObject({ ...shown, count: amount, representativeDeviceId: z.string() })).nullable(),
  items: z.array(z.strictObject({ deviceId: z.string(), online: onlineState, ...shown })),
  ...page,
});
export type SnapshotAnswerSchema = z.output<typeof SnapshotAnswerSchema>;

export const SnapshotComparisonSchema = z.strictObject({
  beforeId: z.string(),
  afterId: z.string(),
  fields: texts,
  counts: z
    .strictObject({ 'first-observed': amount, 'not-observed': amount, changed: amount, unchanged: amount })
    .nullable(),
  items: z.array(
    z.strictObject({
      deviceId: z.string(),
      kind: z.enum(['first-observed', 'not-observed', 'changed']),
      changedFields: texts,
      beforeOnline: onlineState.nullable(),
      afterOnline: onlineState.nullable(),
    }),
  ),
  ...page,
});
export type SnapshotComparisonSchema = z.output<typeof SnapshotComparisonSchema>;
