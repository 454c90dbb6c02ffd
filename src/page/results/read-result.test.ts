/*
 * Feeds readResult a queue of pages through a fake host, and checks either the length of the
 * joined text or the message it fails with.
 */
import { expect, test } from 'vitest';
import type { OutputReadResultSchema } from '../../contracts/outputs/output-reading.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { FakeHost } from '../shared/bridge.fixture.js';
import { readResult } from './read-result.js';

/**
 * By default a page in the middle: not complete, with a cursor to the next. Two such pages in a
 * row carry the same cursor, which makes the case of a page that leads to itself.
 */
const page = (text: string, more: Partial<OutputReadResultSchema> = {}): OutputReadResultSchema => ({
  path: 'a.md',
  text,
  sha256: 'seen',
  totalBytes: 0,
  nextCursor: 'next',
  complete: false,
  attribution: null,
  revision: null,
  ...more,
});
const last = { complete: true, nextCursor: null };
/**
 * Two halves make exactly 100,000 characters, which still passes; one more letter fails.
 */
const half = 'a'.repeat(50_000);

test.each<[string, OutputReadResultSchema[], string | number]>([
  ['100,000 characters', [page(half), page(half, last)], 100_000],
  ['one more', [page(half), page(`${half}a`, last)], 'Open the saved file to read the full result.'],
  ['another version', [page('a', { ...last, sha256: 'new' })], 'This result has a newer saved version.'],
  ['a page that leads to itself', [page('a'), page('b')], 'Unable to finish reading this result.'],
  ['a page that leads nowhere', [page('a', { nextCursor: null })], 'Unable to finish reading this result.'],
])('%s', async (_, pages, expected) => {
  const host = new FakeHost();
  // Each request takes the next page, whatever cursor it asks for.
  host.answers['output.read'] = () => pages.shift() as OutputReadResultSchema;
  const receipt = { path: 'a.md', sha256: 'seen' } as OutputWriteResultSchema;
  const text = readResult(host.api, receipt, new AbortController().signal);
  if (typeof expected === 'number') expect((await text).length).toBe(expected);
  else await expect(text).rejects.toThrow(expected);
});
