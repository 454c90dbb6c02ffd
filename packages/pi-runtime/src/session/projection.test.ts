import { expect, it } from 'vitest';
import type { SessionEntry } from './entries.js';
import { modelHistory } from './history.js';
import { buildSessionProjection } from './projection.js';

const at = { timestamp: '2027-01-01T00:00:00.000Z' };
const said = (id: string, parentId: string | null): SessionEntry => ({
  ...at,
  id,
  parentId,
  type: 'message',
  message: { role: 'user', content: id, timestamp: 1 },
});
const shown = (entries: SessionEntry[]) =>
  buildSessionProjection(entries).flatMap(({ messages }) => messages.map(({ content }) => content));

it('shows the person all of a conversation, and the model the summary with what came after', () => {
  const summary: SessionEntry = { ...at, id: 's', parentId: 'c', type: 'compaction', summary: 'a', firstKeptId: 'b' };
  const entries = [said('a', null), said('b', 'a'), said('c', 'b'), summary, said('d', 's')];
  expect(shown(entries)).toEqual(['a', 'b', 'c', 'd']);
  const history = modelHistory(entries);
  expect(history).toMatchObject({ summary: 'a', kept: 2 });
  expect(history.messages.map(({ id }) => id)).toEqual(['b', 'c', 'd']);
});

it.each<[string, SessionEntry[], string[]]>([
  ['follows the branch of the last entry', [said('a', null), said('b', 'a'), said('c', 'a')], ['a', 'c']],
  ['passes over a damaged line', [said('a', null), said('c', 'b'), said('d', 'c')], ['a', 'c', 'd']],
  ['survives parents in a circle', [said('a', 'b'), said('b', 'a')], ['a', 'b']],
])('%s', (_name, entries, expected) => expect(shown(entries)).toEqual(expected));
