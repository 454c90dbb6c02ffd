import type { WindowQuery, WindowResponse, WindowRow } from '../../../contracts/network/syslog-history.js';
import { groupBy } from '../../../kernel/group.js';
import { sha256 } from '../../../kernel/json.js';
import { decodeCursor, encodeCursor } from '../../cursor.js';
import { refused } from '../../refusal.js';
import { replyPage, withoutLongFields } from '../reply-page.js';
import type { ObservationGroup } from './observation-groups.js';

/** A batch of records that was collected, and saved itself or recognised as one that is. */
export interface SavedBatch {
  readonly libraryVersion: string;
  readonly sourceRootId: string;
  readonly sourceId: string;
  readonly collectedAt: string;
  readonly receiptId: string;
  /** The path of the batch's evidence. */
  readonly path: string;
  /** Null for what was saved before there were groups. */
  readonly groups: readonly ObservationGroup[] | null;
}

interface Observation {
  readonly batch: SavedBatch;
  readonly group: ObservationGroup;
}

const WINDOW_MS = 30 * 60_000;
const REFERENCES = 2;
/** What can be left out of a row when it is long. */
const droppable = ['attributes', 'hostname', 'embeddedSource', 'app', 'eventType', 'sourceRootId'] as const;

const limitations = [
  'Completed saved acquisitions only; unavailable legacy summaries and unsaved/missing acquisitions are not zero activity.',
  'Per-batch count ranges are observations, not unique occurrences; never sum overlapping batches.',
  'Adjacent observations do not prove continuous state or duration. Unknown occurrence times are not inferred.',
  'References point to canonical saved documents; event originals are present only when retained. Full per-batch counts are in observationGroups, including manifest parts.',
];

/** Compares what the batches of each half hour saw. They come ordered by the time of their collection, then by source. */
export function observationWindows(batches: readonly SavedBatch[], input: WindowQuery): WindowResponse {
  const [since, until] = [Date.parse(input.since), Date.parse(input.until)];
  const placed = batches.filter(
    ({ collectedAt }) => Date.parse(collectedAt) >= since && Date.parse(collectedAt) < until,
  );
  const windows = groupBy(placed, ({ collectedAt }) => Math.floor(Date.parse(collectedAt) / WINDOW_MS) * WINDOW_MS);
  const seen = [...windows].map(([start, ofWindow]) => [start, observationsIn(ofWindow)] as const);
  const seenAt = new Map(seen);
  const rows = seen
    .flatMap(([start, observations]) => [...observations].map(([id, observing]) => ({ id, start, observing })))
    .sort((left, right) => right.start - left.start || (left.id < right.id ? -1 : Number(left.id > right.id)));

  const identity = [...windows.values()].flat().map((batch) => [batch.sourceId, batch.receiptId, batch.collectedAt]);
  const fingerprint = sha256(JSON.stringify([input.since, input.until, identity]));
  const offset = offsetOf(input.cursor, fingerprint, rows.length);
  const summarized = placed.filter(({ groups }) => groups !== null).length;
  const page = (items: readonly WindowRow[]): WindowResponse => {
    const end = offset + items.length;
    const nextCursor = end < rows.length ? encodeCursor({ fingerprint, offset: end }) : null;
    return {
      windowMinutes: 30,
      timeBasis: 'collection-time',
      total: rows.length,
      coverage: {
        completedBatches: placed.length,
        summarizedBatches: summarized,
        unavailableBatches: placed.length - summarized,
      },
      items: [...items],
      nextCursor,
      complete: nextCursor === null,
      more:
        nextCursor === null ? null : { operation: 'syslog.history.summary', input: { ...input, cursor: nextCursor } },
      limitations,
    };
  };

  const show = ({ id, start, observing }: (typeof rows)[number]) =>
    rowOf(start, observing, windows.get(start) ?? [], seenAt.get(start - WINDOW_MS)?.has(id) ?? false);
  return replyPage(rows.slice(offset, offset + input.limit), show, page);
}

/** Of each group, the batches that hold it. */
function observationsIn(batches: readonly SavedBatch[]): Map<string, Observation[]> {
  const all = batches.flatMap((batch) => (batch.groups ?? []).map((group) => ({ batch, group })));
  return groupBy(all, ({ group }) => group.groupId);
}

function rowOf(
  start: number,
  observing: readonly Observation[],
  ofWindow: readonly SavedBatch[],
  continued: boolean,
): WindowRow {
  const [first, last] = [observing[0], observing.at(-1)];
  if (!first || !last) throw new Error('A group without a batch.');
  const { count, explicitChanges, eventIds, ...identity } = first.group;
  const available = ofWindow.filter(
    ({ groups, sourceRootId, libraryVersion }) =>
      groups !== null && sourceRootId === identity.sourceRootId && libraryVersion === identity.libraryVersion,
  ).length;
  /** A batch without the group has seen none of it. */
  const range = (counts: readonly number[]) => ({
    min: Math.min(...counts, ...(observing.length < available ? [0] : [])),
    max: Math.max(...counts),
  });
  return {
    ...withoutLongFields(identity, droppable),
    windowStart: new Date(start).toISOString(),
    windowEnd: new Date(start + WINDOW_MS).toISOString(),
    observedBatches: observing.length,
    availableBatches: available,
    countRange: range(observing.map(({ group }) => group.count)),
    firstCollectedAt: first.batch.collectedAt,
    lastCollectedAt: last.batch.collectedAt,
    continuedFromPreviousWindow: continued || null, // nobody can say that it was not there
    explicitChangeCountRange: range(observing.map(({ group }) => group.explicitChanges)),
    references: observing.slice(0, REFERENCES).map(({ batch, group }) => ({
      sourceId: batch.sourceId,
      collectedAt: batch.collectedAt,
      count: group.count,
      path: batch.path,
      eventIds: [...group.eventIds],
    })),
    referencesComplete: observing.length <= REFERENCES,
  };
}

function offsetOf(cursor: string | undefined, fingerprint: string, total: number): number {
  if (cursor === undefined) return 0;
  const place = decodeCursor(cursor);
  const offset = Number(place?.offset);
  if (place?.fingerprint === fingerprint && Number.isInteger(place.offset) && offset >= 0 && offset <= total)
    return offset;
  throw refused('Invalid summary cursor; restart this interval');
}
