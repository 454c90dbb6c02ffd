import { expect, test, vi } from 'vitest';
import type { Asking } from './asking.js';
import { noRecords } from './invoker.fixture.js';
import { isMadeHere } from './said.js';

test('what was said before a run is read once for all that it asks', async () => {
  const readSnapshot = vi.fn(noRecords.readSnapshot);
  const list = async () => ({ executions: [{ id: 'earlier' }], nextOffset: null });
  const run = { id: 'now', target: { id: 'writer' }, addedWords: [], tools: [] };
  const asking = () => ({ context: {}, run, services: { records: { ...noRecords, list, readSnapshot } } });
  for (const one of [asking(), asking()]) await isMadeHere(one as unknown as Asking, 'reader');
  expect(readSnapshot).toHaveBeenCalledOnce();
});
