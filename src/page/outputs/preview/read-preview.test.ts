import { expect, test } from 'vitest';
import { OutputHost } from '../output-host.fixture.js';
import { readPreview } from './read-preview.js';

const { signal } = new AbortController();

test('a file of many pieces is whole, and one that has not changed costs one look', async () => {
  const host = new OutputHost();
  const text = Array.from({ length: 5_000 }, (_, line) => `水 ${line}\n`).join('');
  for (const path of ['long.txt', 'long.ui.json']) {
    host.write(path, text, 'a');
    const preview = await readPreview(host.api, path, signal, { isAlone: true });
    expect(preview).toMatchObject({ mime: 'text/plain', attribution: { agentId: 'a' } });
    expect(preview.text === text).toBe(true);
    const cost = host.count('output.preview');
    expect(await readPreview(host.api, path, signal, { last: preview })).toBe(preview);
    expect(host.count('output.preview') - cost).toBe(1);

    host.write(path, `${text}!`, 'a');
    expect((await readPreview(host.api, path, signal, { last: preview })).text).toHaveLength(text.length + 1);
  }
  // In a window of its own, the host has to see a report from its beginning to its end.
  const offsets = host.requests.flatMap(({ input }) => {
    const { path, offset } = input as { path: string; offset: number };
    return path === 'long.ui.json' ? offset : [];
  });
  const [, second = 0] = offsets.flatMap((offset, index) => (offset === 0 ? index : []));
  expect(offsets.slice(0, second)).toEqual(offsets.slice(0, second).toSorted((left, right) => left - right));
});
