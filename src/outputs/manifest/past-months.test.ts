import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { byAgent, OutputLab } from '../output-store.fixture.js';

let lab: OutputLab;
beforeEach(async () => {
  lab = await OutputLab.open();
});
afterEach(() => lab.close());

const account = '00000000-0000-4000-8000-000000000001';
const inMonth = <Known extends object>(known: Known, month: string): Known =>
  JSON.parse(JSON.stringify(known).replaceAll(/"writtenAt":"\d{4}-\d\d/g, `"writtenAt":"${month}`));

test('a folder takes any number of writes: the oldest month goes, and nothing is forgotten', async () => {
  const request = { requestId: 'first', attribution: byAgent('a1', account) };
  const first = inMonth(await lab.write('a.md', 'old', request), '2026-01');
  const second = await lab.write('a.md', 'new');
  const { files, receipts } = await lab.manifest();
  const more = Array.from({ length: 9_998 }, (_, index) => [`k${index}`, inMonth(receipts.first ?? {}, '2026-02')]);
  const full = { ...receipts, ...Object.fromEntries(more), first: inMonth(receipts.first ?? {}, '2026-01') };
  const archived = { [`${second.archivePath}`]: first };
  await lab.place('.ruravo/manifest.json', JSON.stringify({ files: { ...files, ...archived }, receipts: full }));

  await lab.write('b.md', 'one more');
  const left = await lab.manifest();
  expect(Object.keys(left.receipts)).toHaveLength(10_000);
  expect(Object.keys(left.files)).toEqual(['a.md', 'b.md']);
  lab.reopened();
  expect(await lab.write('a.md', 'old', request)).toEqual(first);
  await expect(lab.write('a.md', 'other', request)).rejects.toThrow('already belongs to different content');
  expect(await lab.store.publishedFiles([join(lab.root, `${second.archivePath}`)], lab.workspace)).toEqual([first]);
  expect(await lab.store.connectionSources(lab)).toEqual(first.attribution.connectionSources);

  await lab.write('c.md', 'and another');
  expect(Object.keys((await lab.manifest()).receipts)).toHaveLength(3);
  expect((await readdir(join(lab.root, '.ruravo'))).sort()).toEqual([
    ...['2026-01.1.jsonl', '2026-02.1.jsonl', 'manifest.json'],
  ]);
  await lab.place('.ruravo/2026-01.1.jsonl', 'half');
  lab.reopened();
  await expect(lab.write('d.md', '')).rejects.toThrow('Restore or remove .ruravo/2026-01.1.jsonl');
  expect(await lab.store.read(lab, { path: 'c.md' })).toMatchObject({ text: 'and another' });
});
