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
  ['a//b', 'missing'],
  ['/a', 'absolute'],
  ['a/', 'missing'],
  ['a/../b', '".." leads elsewhere'],
  ['a/./b', 'leads elsewhere'],
  ['a\\b', 'cannot stand in a name'],
  ['C:x', '":" cannot stand in a name'],
  ['a\u001fb', 'cannot be seen'],
  ['a\ud83cb', 'cannot be seen'],
  ['a./b', '"a." ends with a dot'],
  ['a/b ', 'ends with a dot or a blank'],
  ['x/.RURAVO-x/y', 'kept for the application'],
  ['.ruravo/manifest.json', 'kept for the application'],
  ['Deleted/x', 'keeps earlier versions'],
  ['a'.repeat(241), 'at most 240'],
  [`Removed/${'a/'.repeat(200)}b`, 'at most 240'],
  [`removed/${'a/'.repeat(508)}b`, 'at most 1024'],
  [`removed/${'報'.repeat(process.platform === 'linux' ? 86 : 256)}`, 'too long for the disk'], // Linux counts bytes
])('%.30s is none, and the refusal says why', (path, reason) => {
  const nextActions = expect.arrayContaining([{ type: 'human', value: expect.stringContaining(reason) }]);
  expect(() => outputSegments(path)).toThrow(
    expect.objectContaining({ code: 'OUTPUT_PATH_INVALID', amend: { nextActions } }),
  );
});
