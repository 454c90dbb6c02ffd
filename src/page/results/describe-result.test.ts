/*
 * Checks how a result's kind, title and summary are derived from its path and text, mostly at the
 * edges of the patterns.
 */
import { expect, test } from 'vitest';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { kindOf, summaryOf, titleOf } from './describe-result.js';

const at = (path: string) => ({ output: { path } as OutputWriteResultSchema });

test.each([
  ['a/REPORT.UI.JSON', 'report'],
  ['a.json', 'plain'],
  ['a.HTM', 'html'],
  ['a.docx', 'other'],
])('%s is shown as %s', (path, kind) => {
  expect(kindOf(at(path))).toBe(kind);
});

test.each([
  ['Hello\n# Roses \n# Thorns', 'Roses'],
  ['#Roses\n## Thorns', 'a.md'],
  ['# \nWater', 'a.md'],
])('the title of %j is %s', (text, title) => {
  expect(titleOf(at('notes/a.md'), text)).toBe(title);
});

// Each rose takes two UTF-16 units, so the cut at 180 would split the first; its half is dropped,
// leaving 179 letters.
test.each([
  ['# Roses\n\n\n**Water** on\n> Monday', 'Water on Monday'],
  [`${'a'.repeat(179)}🌹🌹`, `${'a'.repeat(179)}…`],
])('%j in short', (text, summary) => {
  expect(summaryOf(text)).toBe(summary);
});
