import { expect, test } from 'vitest';
import { reportOf } from '../../contracts/reports/report.fixture.js';
import { ReportImageScope } from './image-scope.js';

const hash = (digit: number) => String(digit).repeat(64);
const image = (source: object) => ({ type: 'Image', props: { source, alt: 'A cat' } });
const report = (words = '') =>
  JSON.stringify(
    reportOf({
      cat: image({ kind: 'output', path: 'cat.png', sha256: hash(1) }),
      again: image({ kind: 'output', path: 'cat.png', sha256: hash(2) }),
      dog: image({ kind: 'output', path: 'dog.png', sha256: hash(3) }),
      web: image({ kind: 'remote', url: 'https://a.b/bird.png' }),
      text: { type: 'Text', props: { text: `報告${words}` } },
    }),
  );

/** The replies that bring a file in three pieces, each with its offset. */
function pieces(document: string, path = 'a.ui.json'): [path: string, offset: number, data: object][] {
  const bytes = Buffer.from(document);
  const size = Math.ceil(bytes.length / 3);
  return [0, size, 2 * size].map((offset) => {
    const base64 = bytes.subarray(offset, offset + size).toString('base64');
    const complete = offset + size >= bytes.length;
    const file = { path, mime: 'text/plain', totalBytes: bytes.length, sha256: hash(9), cursor: 'c' };
    return [path, offset, { ...file, base64, complete, nextOffset: complete ? null : offset + size }];
  });
}
const imageReply = (path: string, sha256: string) => ({ ...pieces('x')[0]?.[2], path, sha256 });

test('a report opens exactly its own images, in the version that it names', () => {
  const scope = new ReportImageScope();
  const [first, second, third] = pieces(report());
  if (!first || !second || !third) throw new Error('Three pieces are needed.');
  const accepted = () => ['cat.png', 'dog.png', 'bird.png', 'a.ui.json'].filter((path) => scope.accepts(path));
  scope.observe(...first);
  scope.observe(...second);
  expect(accepted()).toEqual([]);
  scope.observe(...third);
  expect(accepted()).toEqual(['cat.png', 'dog.png']);
  expect(scope.matches(imageReply('cat.png', hash(2)))).toBe(true);
  expect(scope.matches(imageReply('cat.png', hash(1)))).toBe(false);
  expect(scope.matches(undefined)).toBe(false);
  scope.observe(...third);
  expect(accepted()).toEqual(['cat.png', 'dog.png']); // a stray piece changes nothing
  scope.observe(...first);
  expect(accepted()).toEqual([]); // until it has been read again
});

const changed = (index: number, change: object) =>
  pieces(report()).map(
    ([path, offset, data], at) => [path, offset, at === index ? { ...data, ...change } : data] as const,
  );

test.each([
  ['a web page', pieces(report(), 'a.html')],
  ['a report in another letter case', pieces(report(), 'a.UI.json')],
  ['another file', changed(0, { path: 'b.ui.json' })],
  ['another version', changed(1, { sha256: hash(8) })],
  ['another reading', changed(2, { cursor: 'd' })],
  ['a skipped piece', pieces(report()).filter((_, index) => index !== 1)],
  ['more than 400,000 bytes', changed(0, { totalBytes: 400_001 })],
  ['a report of more than 100,000 characters', pieces(report(' '.repeat(100_000)))],
  ['no report', pieces('{}')],
])('%s opens none', (_, replies) => {
  const scope = new ReportImageScope();
  for (const reply of replies) scope.observe(...reply);
  expect(scope.accepts('cat.png')).toBe(false);
});
