import { expect, test } from 'vitest';
import { byUser } from '../output-store.fixture.js';
import { Manifest } from './manifest.js';

const entry = (path: string, bytes = 1) => ({
  path,
  revision: 'r',
  bytes,
  sha256: 'a'.repeat(64),
  archivePath: null,
  attribution: byUser,
  writtenAt: '2026-01-01T00:00:00.000Z',
});
const textOf = (manifest: Manifest) => Buffer.concat([...manifest.revise({ files: [] }).json]).toString();
const parse = (text: string) => Manifest.parse(Buffer.from(text));
const keysOf = ({ files }: Manifest) => Array.from(files, ([key]) => key);

test('any path is a key, in the order in which it came', async () => {
  const paths = ['b', '10', '__proto__', 'constructor', '9', 'q"}{\\', '\\"', '報告 é'];
  const manifest = new Manifest();
  for (const path of paths) manifest.revise({ files: [[path, entry(path)]] }).apply();
  const text = textOf(manifest);
  expect(keysOf(await parse(text))).toEqual(paths);
  expect(textOf(await parse('\ufeff{ "receipts": { }, "files" : {}\n}\n'))).toBe('{"files":{},"receipts":{}}');
});

test('in a long one a changed entry keeps its place, a removed one is gone, and a moved one comes last', async () => {
  const names = Array.from({ length: 500 }, (_, index) => `file ${index}`);
  const manifest = new Manifest();
  manifest.revise({ files: names.map((name) => [name, entry(name)]) }).apply();
  const revision = manifest.revise({
    files: [
      ['file 3', null],
      ['file 200', entry('file 200', 2)],
      ['moved', entry('moved')],
    ],
  });
  expect(keysOf(manifest)).toEqual(names);
  revision.apply();
  const expected = [...names.filter((name) => name !== 'file 3'), 'moved'];
  for (const known of [manifest, await parse(textOf(manifest))]) {
    expect(keysOf(known)).toEqual(expected);
    expect([known.files.size, known.files.get('file 3'), known.files.get('file 200')?.bytes]).toEqual([
      500,
      undefined,
      2,
    ]);
  }
});

test.each([
  ['', 'Unexpected'],
  ['{"files":{}}', 'Missing: receipts'],
  ['{"files":{},"receipts":{},"more":{}}', 'more'],
  ['{"files":{},"receipts":{}}}', 'Unexpected }'],
  [`{"files":{"a":${JSON.stringify({ ...entry('a'), more: 1 })}},"receipts":{}}`, 'more'],
  [`{"files":{"a":${JSON.stringify(entry('a')).slice(0, -9)}`, 'JSON'],
])('refuses %.40s', async (text, reason) => {
  await expect(parse(text)).rejects.toThrow(reason);
});

test('a file is found by any name that a disk takes for its own, as it is now', () => {
  const manifest = new Manifest();
  const found = () => manifest.named('a/\u00c9.MD').map(({ bytes }) => bytes);
  const write = (bytes: number) => manifest.revise({ files: [['A/e\u0301.md', entry('A/e\u0301.md', bytes)]] });
  expect(found()).toEqual([]);
  write(1).apply();
  expect(found()).toEqual([1]);
  const next = write(2);
  expect(found()).toEqual([1]);
  next.apply();
  expect(found()).toEqual([2]);
});
