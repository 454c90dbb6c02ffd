import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import { SyslogHistoryQuerySchema, type SyslogHistoryReadSchema } from '../../../contracts/network/syslog-history.js';
import type { SyslogSaveResponse } from '../../../contracts/network/syslog-save.js';
import { type Database, openDatabase } from '../../../kernel/database/database.js';
import { sha256 } from '../../../kernel/json.js';
import { queryHistory, readHistory } from './history.js';
import { recordCollectionReuse, saveReview } from './receipts.js';
import { steps } from './schema.js';

const root = mkdtempSync(join(tmpdir(), 'history-'));
afterAll(() => rmSync(root, { recursive: true, force: true }));

let database: Database;
beforeEach(async () => {
  database = await openDatabase(join(mkdtempSync(join(root, 'x')), 'reviews.sqlite'), steps);
});

interface Saved {
  status?: SyslogSaveResponse['status'];
  /** When each event happened by its own words. */
  times?: string[];
  libraryVersion?: string;
  attributes?: Record<string, string>;
}

const collectionOf = (sourceId: string, collectedAt = '2026-01-02T03:00:00.000Z') =>
  ({ sourceId, sourceRootId: 'vopra:1', completedAt: collectedAt, sha256: 'same' }) as SyslogCollectionSchema;

let saves = 0;
/** Saves the review of a batch with as many events, each of which says to which service it belongs. */
function save(
  sourceId: string,
  events: number,
  { status = 'complete', libraryVersion = '1', attributes, times }: Saved = {},
) {
  const collection = collectionOf(sourceId);
  const runId = `run-${++saves}`;
  const document = {
    runId,
    sourceId,
    libraryVersion,
    status,
    collection,
    candidateDecisions: [],
    observationGroups: [],
  };
  const history = Array.from({ length: events }, (_, index) => ({
    eventId: `${sourceId}:line:${index + 1}`,
    ...{ eventType: 'constructor', classification: 'matched', patternIds: ['p'] },
    source: { hostname: 'root-1', embeddedSource: index === 0 ? 'sw-1' : null },
    time: times ? { eventTime: times[index] } : { previousEventId: `${sourceId}:line:9` },
    attributes: attributes ?? { service: `s${index % 2}` },
  }));
  const [text, list] = [document, history].map((value) => Buffer.from(JSON.stringify(value)));
  const result = { path: `${runId}.json` } as SyslogSaveResponse;
  saveReview(database, { saveKey: runId, fingerprint: '', result, document: text as Buffer, history: list as Buffer });
}

const query = (input: object) => queryHistory(database, SyslogHistoryQuerySchema.parse(input));

/** The ids of all pages that a request leads to. */
function idsOf(input: object): string[] {
  const { items, more } = query(input);
  return [...items.map(({ eventId }) => eventId), ...(more ? idsOf(more.input) : [])];
}

test('saved and repeated batches are read as one list, the latest first', () => {
  save('a', 3);
  recordCollectionReuse(database, collectionOf('b', '2026-01-02T05:00:00.000Z'), '1');
  recordCollectionReuse(database, collectionOf('c', '2026-01-02T04:00:00.000Z'), '1');
  const lines = (source: string) => [3, 2, 1].map((line) => `${source}:line:${line}`);
  expect(idsOf({ timeField: 'collectedAt', limit: 2 })).toEqual([...lines('b'), ...lines('c'), ...lines('a')]);
  expect(idsOf({ limit: 4 }).slice(-3)).toEqual(lines('a'));

  const first = query({ service: 's0', limit: 1 });
  expect([first.total, query(first.more?.input ?? {}).total]).toEqual([6, null]);
  expect(['root-1', 'sw-1', 'sw-2'].map((hostname) => query({ hostname }).total)).toEqual([9, 3, 0]);
  const found = query({ eventId: 'b:line:2' });
  expect(found.items).toMatchObject([{ canonicalEventId: 'a:line:2', time: { previousEventId: 'b:line:9' } }]);
  const interval = { since: '2026-01-02T12:00:00+08:00', until: '2026-01-02T05:00:00Z' };
  expect(query({ timeField: 'collectedAt', ...interval })).toMatchObject({ total: 3, complete: true });
  expect(() => query({ cursor: first.nextCursor, service: 's1' })).toThrow('History cursor does not match this query');
  expect(() => query({ cursor: 'x' })).toThrow('Invalid history cursor');
});

test('what happened on a day is found by its own time, in that order, whenever it was saved', () => {
  const attributes = { interface: 'Port8', state: 'down' };
  save('a', 3, {
    attributes,
    times: ['2025-12-30T09:00:00+01:00', '2025-12-30T00:30:00+01:00', '2025-12-31T09:00:00Z'],
  });
  save('b', 1, { attributes, times: ['2025-12-30T02:00:00Z'] });
  save('c', 1);
  recordCollectionReuse(database, collectionOf('d'), '1');
  const tuesday = { since: '2025-12-30T00:00:00+01:00', until: '2025-12-31T00:00:00+01:00', timeField: 'eventTime' };
  for (const port of ['Port8', 'port 8', '8']) {
    expect(idsOf({ ...tuesday, interface: port, limit: 1 })).toEqual(['a:line:1', 'b:line:1', 'a:line:2']);
  }
  expect(query({ ...tuesday, interface: 'Port9' }).total).toBe(0);
});

test('a week in which the clocks change holds its first and its last hour', () => {
  const texts = ['Mar 23 00:30:00', 'Mar 29 23:30:00', 'Mar 30 00:30:00'];
  save('a', 3, { times: texts.map((text) => `${text} 2020`) });
  const week = { since: '2020-03-23T00:00:00+01:00', until: '2020-03-30T00:00:00+02:00', timeField: 'eventTime' };
  expect(idsOf(week)).toEqual(['a:line:2', 'a:line:1']);
});

test('a batch is recognised only when its whole review is complete and of the same rules', () => {
  const isKnown = (version = '1') => recordCollectionReuse(database, collectionOf(`n${++saves}`), version) !== null;
  save('a', 1, { status: 'needs-review' });
  expect(isKnown()).toBe(false);
  save('a', 1);
  expect([isKnown(), isKnown('2')]).toEqual([true, false]);
  save('a', 1, { libraryVersion: '2' });
  expect([isKnown(), isKnown('2')]).toEqual([false, true]);
});

test('a long event is named by what is left out, and read whole', () => {
  save('a', 1, { attributes: { reason: '😀'.repeat(900) } });
  const [item] = query({}).items;
  expect(item).toMatchObject({ dataComplete: false, omittedFields: ['attributes'] });
  expect(item).not.toHaveProperty('attributes');
  let text = '';
  for (let next: SyslogHistoryReadSchema | undefined = item?.more?.input; next; ) {
    const page = readHistory(database, next);
    expect(page.content).not.toMatch(/\p{Surrogate}/u);
    text += page.content;
    next = page.more?.input;
    if (!next) expect(sha256(text)).toBe(page.sha256);
  }
  expect(JSON.parse(text).attributes.reason).toBe('😀'.repeat(900));
  const { nextCursor } = readHistory(database, { eventId: 'a:line:1' });
  save('a', 1);
  const stale = { eventId: 'a:line:1', cursor: nextCursor ?? '' };
  expect(() => readHistory(database, stale)).toThrow('Invalid history cursor; copy more.input exactly');
});

test('a file of an earlier version gets what it lacks, with the times of its batches', async () => {
  const path = join(mkdtempSync(join(root, 'x')), 'reviews.sqlite');
  const old = await openDatabase(path, steps.slice(0, 1));
  const document = { runId: 'r', sourceId: 'a', status: 'complete', collection: collectionOf('a') };
  old.run('INSERT INTO receipts VALUES (?, ?, ?, ?)', 'k', '', '{}', JSON.stringify(document));
  for (const run of ['r', 'file']) {
    old.run(
      `INSERT INTO structured_events (event_id, source_id, run_id, saved_at, line, classification, time_json,
        attributes_json, pattern_ids_json) VALUES (?, 'a', ?, 'now', 1, 'matched', '{}', '{}', '[]')`,
      ...[`${run}:line:1`, run],
    );
  }
  old.close();
  const now = await openDatabase(path, steps);
  expect(now.all('SELECT event_id AS id, collected_at AS at FROM history_observations ORDER BY id')).toEqual([
    { id: 'file:line:1', at: null },
    { id: 'r:line:1', at: '2026-01-02T03:00:00.000Z' },
  ]);
  now.close();
});
