import { expect, test } from 'vitest';
import type { OutputPreviewResultSchema } from '../../../contracts/outputs/output-reading.js';
import { FakeHost, refusal } from '../bridge.fixture.js';
import { resolveOutputImage } from './output-image.js';

const CHUNK = 4_096;
const sha256 = 'a'.repeat(64);
const png = (length: number) => Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(length)]);

/** A host whose files are these, and which answers otherwise than it should where a test wants it. */
function hostWith(bytes: Buffer, wrong: (offset: number) => Partial<OutputPreviewResultSchema> = () => ({})) {
  const host = new FakeHost();
  host.answers['output.preview'] = ({ path, offset = 0 }) => {
    const chunk = bytes.subarray(offset, offset + CHUNK);
    const next = offset + chunk.length;
    return {
      path,
      mime: 'image/png',
      base64: chunk.toString('base64'),
      sha256,
      totalBytes: bytes.length,
      cursor: 'c',
      nextOffset: next < bytes.length ? next : null,
      complete: next === bytes.length,
      ...wrong(offset),
    };
  };
  return host;
}
const load = (host: FakeHost, signal = new AbortController().signal, path = 'a.png') =>
  resolveOutputImage(host.api, { path, sha256 }, signal);

test('an image arrives in chunks of one snapshot', async () => {
  const bytes = png(10_000);
  const host = hostWith(bytes);
  const image = await load(host);
  expect(image.type).toBe('image/png');
  expect(Buffer.from(await image.arrayBuffer()).equals(bytes)).toBe(true);
  expect(host.requests.map(({ input }) => input)).toEqual([
    { path: 'a.png', offset: 0 },
    { path: 'a.png', offset: CHUNK, cursor: 'c' },
    { path: 'a.png', offset: 2 * CHUNK, cursor: 'c' },
  ]);
});

const jpeg = Buffer.from([0xff, 0xd8, 0xff, 0, 0]);
test.each<[string, FakeHost, string]>([
  ['has changed', hostWith(png(9), () => ({ sha256: 'b' })), 'This image has changed since the report was saved.'],
  ['is too large', hostWith(png(9), () => ({ totalBytes: 10_485_761 })), 'Image exceeds the 10 MiB limit.'],
  ['is empty', hostWith(Buffer.alloc(0)), 'This image is empty.'],
  ['is called another type', hostWith(jpeg), 'Use a PNG, JPEG or WebP image.'],
  ['is no image', hostWith(Buffer.from('GIF89a')), 'Use a PNG, JPEG or WebP image.'],
  ['turns into another type', hostWith(png(5_000), (at) => (at ? { mime: 'x' } : {})), 'Invalid image preview.'],
  ['ends too soon', hostWith(png(5_000), () => ({ complete: true })), 'Incomplete image preview.'],
  ['leaves something out', hostWith(png(5_000), () => ({ nextOffset: 1 })), 'Invalid image preview cursor.'],
  ['becomes another file', hostWith(png(9_000), (at) => ({ cursor: `${at}` })), 'Invalid image preview cursor.'],
])('a file that %s is refused', async (_what, host, message) => {
  await expect(load(host)).rejects.toThrow(message);
});

test('the page loads one image after the other, and none that nobody waits for', async () => {
  const host = hostWith(png(5_000));
  const answer = host.answers['output.preview'];
  let go = () => {};
  const gone = new Promise<void>((resolve) => {
    go = resolve;
  });
  host.answers['output.preview'] = async (input) => {
    await gone;
    return answer?.(input) ?? refusal('OUTPUT_NOT_FOUND', 'output.preview');
  };
  const closed = new AbortController();
  const first = load(host, closed.signal, 'first.png');
  const second = load(host, closed.signal, 'second.png');
  const refused = new FakeHost();
  refused.answers['output.preview'] = () => refusal('OUTPUT_NOT_FOUND', 'output.preview', 'Gone.');
  const third = load(refused);
  const fourth = load(host, undefined, 'fourth.png');
  await expect.poll(() => host.requests.length).toBe(1);
  closed.abort();
  go();
  await Promise.all([first, second, third].map((loading) => expect(loading).rejects.toThrow()));
  await expect(third).rejects.toThrow('Gone.');
  await fourth;
  expect(host.requests.map(({ input }) => (input as { path: string }).path)).toEqual([
    'first.png',
    'fourth.png',
    'fourth.png',
  ]);
});
