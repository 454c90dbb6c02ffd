import { expect, test } from 'vitest';
import { faults, parsedReport, single } from '../report.fixture.js';

const from = (source: object, more = {}) => single('Image', { source, alt: 'A cat', ...more });
const web = (url: string) => from({ kind: 'remote', url });
const file = (path: string, sha256 = '0'.repeat(64)) => from({ kind: 'output', path, sha256 });

test('is shown whole unless said otherwise', () => {
  const { Image } = parsedReport(from({ kind: 'remote', url: 'https://a.b/c' }, { alt: '  A cat ' })).spec.elements;
  expect(Image?.props).toMatchObject({ alt: 'A cat', size: 'standard', fit: 'contain', aspectRatio: 'auto' });
});

test.each([
  ['HTTPS://example.com/cat.png?like=.svg', true],
  ['https://example.com/cat.SVG?like=.png', false],
  ['http://example.com/cat.png', false],
  ['https://me@example.com/cat.png', false],
  ['/cat.png', false],
  ['', false],
])('may be loaded from %j: %s', (url, mayBe) => {
  const message = 'Use an absolute HTTPS raster image URL without credentials (PNG, JPEG or WebP).';
  expect(faults(web(url))).toEqual(mayBe ? [] : [`spec | elements | Image | props | source | url | ${message}`]);
});

test.each([
  ['agents/a/cat 1.png', true],
  ['Deleted/cat.png', true],
  ['deleted/cat.png', false],
  ['.ruravo/cat.png', false],
  ['/cat.png', false],
  ['a//cat.png', false],
  ['a/../cat.png', false],
  ['a\\cat.png', false],
  ['C:cat.png', false],
  ['cat\n.png', false],
])('may be the output %j: %s', (path, mayBe) => {
  const message = 'Use a confined Output-relative path.';
  expect(faults(file(path))).toEqual(mayBe ? [] : [`spec | elements | Image | props | source | path | ${message}`]);
});

test.each([
  [from({ kind: 'remote', url: 'https://a.b/c' }, { fit: 'cover', aspectRatio: '16:9' }), 0],
  [from({ kind: 'remote', url: 'https://a.b/c' }, { fit: 'cover' }), 'cover requires an explicit aspectRatio.'],
  [from({ kind: 'remote', url: 'https://a.b/c' }, { alt: '  ' }), 'alt | Use 1 to 500 characters.'],
  [file('a.png', 'A'.repeat(64)), 'source | sha256 | Invalid SHA-256 digest'],
])('%j', (elements, message) => {
  expect(faults(elements)).toEqual(message === 0 ? [] : [`spec | elements | Image | props | ${message}`]);
});
