import { expect, test } from 'vitest';
import { parseReportReply } from './reply.js';

const converted = { status: 'converted', message: 'Done.', html: '<BODY class="a">x</body>' };
const declined = { status: 'declined', message: 'HTML or PDF?', html: null };
const twoLines = { status: 'converted', message: 'Two\n\tlines.', html: '<body>\n<p title="a">x</p></body>' };
const incomplete = 'The conversion Agent did not return a complete HTML report.';

test.each<[answer: string, outcome: object | string]>([
  [JSON.stringify(converted), converted],
  [`\n\`\`\`json\n${JSON.stringify(converted)}\n\`\`\`\n`, converted],
  [JSON.stringify(declined), { status: 'declined', message: 'HTML or PDF?' }],
  [JSON.stringify({ ...converted, html: null }), incomplete],
  [JSON.stringify({ ...converted, html: '<bodyguard>' }), incomplete],
  [JSON.stringify({ ...converted, html: `<body>${'x'.repeat(60_000)}` }), 'html: Use 0 to 60000 characters.'],
  [JSON.stringify({ ...declined, more: 1 }), 'Unrecognized key'],
  [`Here is your {report}:\n${JSON.stringify(converted)}\nAnything else?`, converted],
  ['{"status":"converted","message":"Two\n\tlines.","html":"<body>\n<p title=\\"a\\">x</p></body>"}', twoLines],
  ['Here is your report:', 'The model answered without a report.'],
  [JSON.stringify(converted).slice(0, -9), 'The model answered without a report.'],
])('%s', (answer, outcome) => {
  if (typeof outcome === 'string') expect(() => parseReportReply(answer)).toThrow(outcome);
  else expect(parseReportReply(answer)).toEqual(outcome);
});
