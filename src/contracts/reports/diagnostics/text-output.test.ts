import { expect, test } from 'vitest';
import { reportOf, text } from '../report.fixture.js';
import { parseCsvRecords } from './csv-records.js';
import { diagnoseTextOutput } from './text-output.js';

test.each<[text: string, records: string[][], unclosedQuote?: boolean]>([
  [
    'a,b\r\nc,d\r\n',
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
  ],
  ['a,b\n\n  \t\nc', [['a', 'b'], ['c']]],
  ['a\rb', [['a'], ['b']]],
  [',', [['', '']]],
  ['""', [['']]],
  ['"a\r\nb, ""c""",d', [['a\r\nb, "c"', 'd']]],
  ['a "b" c""', [['a b c']]],
  ['a,"b\nc,""', [['a', 'b\nc,"']], true],
  ['', []],
])('the records of %j', (text, records, unclosedQuote = false) => {
  expect(parseCsvRecords(text)).toEqual({ records, unclosedQuote });
});

const long = (width: number) =>
  'word '
    .repeat(width / 5)
    .trim()
    .padEnd(width, 'x');
const prose = `${long(400)}\n\n${long(401)}`;
const headings = expect.stringMatching(/^Markdown structure: long prose \(803 visual width\) has no Markdown headings/);
const paragraph = expect.stringMatching(/^Markdown density: a single paragraph exceeds 600 visual width/);

test.each<[path: string, text: string, warnings: unknown[]]>([
  ['a.MD', prose, [headings]],
  ['a.md', `## Title\n\n${prose}`, []],
  ['a.md', `####### Title\n\n${prose}`, [expect.stringContaining('no Markdown headings')]],
  ['a.md', long(700), [paragraph]],
  ['a.md', `- ${long(700)}\n \n12. ${long(90)}`, []],
  ['a.md', `a\n\`\`\`\n${long(900)}\n\`\`\`\n~~~ ${long(900)}`, []],
  ['a.txt', long(2_000), []],
  ['a.csv', '', ['CSV completeness: file is empty; include a header row and data rows.']],
  ['a.csv', 'a,b\n', ['CSV completeness: file contains only 1 CSV record (header without data rows).']],
  ['a.csv', 'a,b\n\nc', ['CSV structure: record 2 has 1 columns, expected 2 to match the header row.']],
  ['a.csv', 'a\n"b', [expect.stringMatching(/^CSV syntax: file contains an unclosed double-quoted field/)]],
  ['a.ui.JSON', '{', []],
  [
    'a.ui.json',
    JSON.stringify(reportOf({ a: text(), b: text(), c: text() })),
    [expect.stringMatching(/^UI report structure: report uses only text/)],
  ],
])('%s: %#', (path, text, warnings) => {
  expect(diagnoseTextOutput(path, text)).toEqual({ status: warnings.length > 0 ? 'needs_polish' : 'good', warnings });
});
