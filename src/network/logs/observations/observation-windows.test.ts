import { expect, test } from 'vitest';
import { WindowQuery } from '../../../contracts/network/syslog-history.js';
import { analyse } from '../analysis/analyse.js';
import { stateLinks } from '../analysis/event-times.js';
import { observationGroups } from './observation-groups.js';
import { observationWindows, type SavedBatch } from './observation-windows.js';

/** A batch collected at this time of the day, in which each of these messages stands. */
function batch(time: string, ...messages: string[]): SavedBatch {
  const lines = messages.map((message) => `Jan  2 03:04:05 root-1 ${message}`);
  const { events, libraryVersion } = analyse({ form: 'lines', bytes: Buffer.from(lines.join('\n')) }, []);
  const groups = observationGroups(events, stateLinks(events), 'vopra:1');
  const collectedAt = `2026-01-02T${time}:00.000Z`;
  return { libraryVersion, sourceRootId: 'vopra:1', sourceId: time, collectedAt, receiptId: time, path: time, groups };
}

const day = { since: '2026-01-02T00:00:00Z', until: '2026-01-02T12:00:00Z' };
const summary = (batches: SavedBatch[], input: object = {}) =>
  observationWindows(batches, WindowQuery.parse({ ...day, ...input }));

const exit = (service: string) => `main: exiting main() ${service}`;

test('compares what the batches of half an hour have seen', () => {
  const { items, coverage } = summary([
    batch('03:00', exit('a')),
    batch('03:30', exit('a'), exit('a'), exit('a')),
    batch('03:40'),
    { ...batch('03:50'), groups: null },
    batch('12:00', exit('a')),
  ]);
  expect(coverage).toEqual({ completedBatches: 4, summarizedBatches: 3, unavailableBatches: 1 });
  expect(items).toMatchObject([
    {
      ...{ windowStart: '2026-01-02T03:30:00.000Z', observedBatches: 1, availableBatches: 2 },
      ...{ countRange: { min: 0, max: 3 }, continuedFromPreviousWindow: true },
    },
    { windowStart: '2026-01-02T03:00:00.000Z', countRange: { min: 1, max: 1 }, continuedFromPreviousWindow: null },
  ]);
});

test('events are alike by what a rule says of them, and without one by their words', () => {
  const { items } = summary([batch('03:00', exit('a'), exit('a'), exit('b'), 'odd: one', 'odd: other')], { limit: 4 });
  expect(items.map(({ countRange }) => countRange.max).sort()).toEqual([1, 1, 1, 2]);
});

test('pages follow each other, until another batch has come', () => {
  const batches = [batch('03:00', exit('a'), exit('b'), exit('c'))];
  const first = summary(batches, { limit: 2 });
  expect([first.total, first.items.length, first.complete]).toEqual([3, 2, false]);
  const next = { ...first.more?.input };
  expect(summary(batches, next)).toMatchObject({ complete: true, items: [{}] });
  expect(() => summary([...batches, batch('04:00')], next)).toThrow('Invalid summary cursor; restart this interval');
});

test('a field that is too long is named in its place', () => {
  const [row] = summary([batch('03:00', `license load error: ${'x'.repeat(500)}`)]).items;
  expect(row?.omittedFields).toEqual(['attributes']);
  expect(row).not.toHaveProperty('attributes');
});
