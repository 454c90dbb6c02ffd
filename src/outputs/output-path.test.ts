import { expect, test } from 'vitest';
import { outputSegments } from './output-path.js';

test.each([
  ['reports/deleted/x.md'],
  ['__proto__'],
  ['a'.repeat(240)],
  [`removed/${'a/'.repeat(507)}bc`],
  ['報'.repeat(85)],
  ['🌹.md'],
])('%.30s is a path', (path) => {
  expect(outputSegments(path).join('/')).toBe(path);
});

test.each([
  ['a//b'],
  ['/a'],
  ['a/'],
  ['a/../b'],
  ['a/./b'],
  ['a\\b'],
  ['C:x'],
  ['a\u001fb'],
  ['a\ud83cb'],
  ['a./b'],
  ['a/b '],
  ['x/.RURAVO-x/y'],
  ['.ruravo/manifest.json'],
  ['Deleted/x'],
  ['a'.repeat(241)],
  [`Removed/${'a/'.repeat(200)}b`],
  [`removed/${'a/'.repeat(508)}b`],
  ['報'.repeat(86)],
])('%.30s is none', (path) => {
  expect(() => outputSegments(path)).toThrow(expect.objectContaining({ code: 'OUTPUT_PATH_INVALID' }));
});
