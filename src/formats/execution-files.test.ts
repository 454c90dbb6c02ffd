import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { executionIds, RecordDigests, type RecordHead, recordPath } from './execution-files.js';

const idOf = (digit: number) => `${`${digit}`.repeat(8)}-1111-4111-8111-111111111111`;
const [short, long, damaged, empty] = [idOf(1), idOf(2), idOf(3), idOf(4)] as const;

let directory: string;
beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'executions-'));
});
afterEach(() => rm(directory, { recursive: true }));

async function write(id: string, text: string) {
  const path = recordPath(directory, id);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, text);
}

test('of each record all but the trace is read, once until it changes, and never again after its end', async () => {
  const trace = '"analysis":{"events":["What is no JSON…';
  await write(short, `{"text":"a",${trace}`);
  await write(
    long,
    `{"outcome":{"status":"failed"},"text":${JSON.stringify(`,"analysis":{${'b'.repeat(100_000)}`)},${trace}`,
  );
  await write(damaged, '{"text":');
  await mkdir(dirname(recordPath(directory, empty)));
  await writeFile(join(directory, '.ruravo/executions/notes'), '');

  const read: string[] = [];
  const digest = (_agent: unknown, id: string, { text }: RecordHead) => {
    read.push(id);
    return text.length;
  };
  const digests = new RecordDigests(digest);
  const ids = (await executionIds(directory)).sort();
  expect(ids).toEqual([short, long, damaged, empty]);
  const all = () => digests.of({ id: 'writer', directory }, ids);
  expect(await all()).toEqual([1, 100_013]);
  expect(await all()).toEqual([1, 100_013]);
  expect(read.sort()).toEqual([short, long]);
  await write(short, `{"text":"changed",${trace}`);
  await write(damaged, '{"text":"mended"}');
  await write(long, '{"text":"The end stands."}');
  expect(await all()).toEqual([7, 100_013, 6]);
});
