import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { OutputPathSchema } from './output-result.js';
import { usersOnly } from './outputs.js';

const format = z.enum(['html', 'pdf']);
export type ReportFormat = z.output<typeof format>;

const source = { path: OutputPathSchema, format };
const StartSchema = z.strictObject({
  action: z.literal('start'),
  ...source,
  id: UuidSchema.describe('Chosen by the caller. The same request with the same id gets the same conversion.'),
  sha256: DigestSchema.describe('Of the source, as prepare has told it.'),
  requirements: text(0, 4_000).default(''),
  destination: text(1, 4_096).describe('An absolute path outside the workspace at which there is no file yet.'),
});
export type ReportStart = z.output<typeof StartSchema>;

const onJob = <Action extends string>(action: Action) => z.strictObject({ action: z.literal(action), id: UuidSchema });

export const OutputReportInput = z.discriminatedUnion('action', [
  z.strictObject({
    action: z.literal('prepare'),
    ...source,
    choose: z.boolean().default(false).describe('Let the user choose the destination in a dialog.'),
  }),
  StartSchema,
  onJob('status'),
  onJob('cancel'),
  onJob('open'),
  onJob('reveal'),
]);
export type OutputReportInput = z.output<typeof OutputReportInput>;

export const OutputReportResult = z.strictObject({
  id: UuidSchema.optional(),
  status: z.enum(['ready', 'running', 'succeeded', 'failed', 'cancelled', 'declined']),
  destination: z.string().nullable(),
  sha256: DigestSchema.optional(),
  /** Where the report stands in the output folder. */
  outputPath: z.string().optional(),
  message: z.string(),
});
export type OutputReportResult = z.output<typeof OutputReportResult>;

export const conversion = {
  'output.report': {
    summary: 'Convert an output file into a standalone HTML or PDF report, written by the high model profile.',
    mutation: true,
    agents: usersOnly,
    patience: LONG_WAIT_MS,
    input: OutputReportInput,
    reply: OutputReportResult,
    errors: [],
    constraints: [
      'User-only. HTML/PDF only. Source must match its prepared SHA-256. Destination must be outside the managed workspace and must not already exist.',
      'prepare gives the SHA-256 and a destination for start, which returns at once; ask with status until it is no longer running. The report is also kept in the output folder, under converted-reports/.',
    ],
    examples: [
      `ruruvevev call output.report '{"action":"prepare","path":"notes/summary.md","format":"html"}'`,
      `ruruvevev call output.report '{"action":"start","id":"<new uuid>","path":"notes/summary.md","format":"html","sha256":"d472979042ac41639fc5e45fc55464aaeefa9ec20e264099ebb7ebed728e9487","destination":"/home/me/summary.html"}'`,
      `ruruvevev call output.report '{"action":"status","id":"<uuid>"}'`,
    ],
  },
} as const satisfies Family;
