import { z } from 'zod';
import { text } from '../text.js';
import { documentIssues } from './document-checks.js';
import { element, elementKey } from './elements/element.js';
import { label } from './elements/values.js';
import { textRecord } from './text-record.js';

/** The longest report that can be written or shown at once. */
export const MAX_UI_REPORT_CHARS = 32_000;
/** The longest saved report, which may have grown. */
export const MAX_SAVED_UI_REPORT_CHARS = 100_000;

/** An interactive report: data alone, of which nothing is executed. Its elements form one tree, from the root on. */
export const UiReportSchema = z
  .strictObject({
    schemaVersion: z.literal(1),
    title: label,
    source: z.strictObject({ label, reference: text(1, 240), sample: z.boolean() }),
    spec: z.strictObject({ root: elementKey, elements: textRecord(elementKey, element) }),
  })
  .superRefine(({ spec }, { addIssue }) => {
    for (const issue of documentIssues(spec)) addIssue(issue);
  });
export type UiReportSchema = z.output<typeof UiReportSchema>;

export const isUiReport = (path: string): boolean => path.toLowerCase().endsWith('.ui.json');

/** Gives the document with its defaults written out, or throws what is wrong with it. */
export function parseUiReport(document: string, maxChars = MAX_UI_REPORT_CHARS): UiReportSchema {
  if (document.length > maxChars) throw new Error(`Interactive reports support up to ${maxChars} characters.`);
  return UiReportSchema.parse(JSON.parse(document));
}

/** Whether a report can be written or shown at once. Its defaults are written out by then, and count. */
export const fitsOneRequest = (report: UiReportSchema): boolean => JSON.stringify(report).length <= MAX_UI_REPORT_CHARS;
export const REPORT_TOO_LONG = `Interactive report exceeds ${MAX_UI_REPORT_CHARS} characters.`;
