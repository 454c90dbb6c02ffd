import { z } from 'zod';
import { fitsOneRequest, MAX_UI_REPORT_CHARS, REPORT_TOO_LONG, UiReportSchema } from '../reports/ui-report.js';
import { text } from '../text.js';

const id = text(1, 240);

/** A result that an agent shows without saving it. */
export const UiPreviewSchema = z.discriminatedUnion('kind', [
  z.strictObject({ id, kind: z.literal('report'), report: UiReportSchema.refine(fitsOneRequest, REPORT_TOO_LONG) }),
  z.strictObject({ id, kind: z.literal('text'), title: text(1, 160), content: text(0, MAX_UI_REPORT_CHARS) }),
]);
export type UiPreview = z.output<typeof UiPreviewSchema>;
