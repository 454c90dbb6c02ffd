import { expect, test, vi } from 'vitest';
import type { Asking } from './asking.js';
import { noRecords } from './invoker.fixture.js';
import { isMadeHere, wordsOfUser } from './said.js';

test('what was said before a run is read once for all that it asks', async () => {
  const readSnapshot = vi.fn(noRecords.readSnapshot);
  const list = async () => ({ executions: [{ id: 'earlier' }], nextOffset: null });
  const run = { id: 'now', target: { id: 'writer' }, addedWords: [], tools: [] };
  const asking = () => ({ context: {}, run, services: { records: { ...noRecords, list, readSnapshot } } });
  for (const one of [asking(), asking()]) await isMadeHere(one as unknown as Asking, 'reader');
  expect(readSnapshot).toHaveBeenCalledOnce();
});

test('what was said is passed on without a gap for messages that an agent has offered', async () => {
  const context = { actsForUser: true, usersWords: 'Go on.', offeredLines: ['Go on.'], plannedWords: 'For ~/site.' };
  const run = { id: 'now', target: { id: 'writer' }, addedWords: [], tools: [] };
  const list = async () => ({ executions: [], nextOffset: null });
  const asking = { context, run, services: { records: { ...noRecords, list } } };
  expect(await wordsOfUser(asking as unknown as Asking)).toBe('For ~/site.');
});
