import { z } from 'zod';
import { AgentOutputWriteSchema, agentPlace } from '../outputs/agent-output-write.js';
import { OfficeDocumentSchema } from '../outputs/office-document.js';
import { editFields, hasArtifactEnding, MAX_OUTPUT_WRITE_CHARS } from '../outputs/output-write.js';
import { text } from '../text.js';
import { issue } from './issue.js';
import { fitsOneRequest, isUiReport, REPORT_TOO_LONG, UiReportSchema } from './ui-report.js';

const fields = z.strictObject({
  save: z
    .boolean()
    .default(true)
    .describe(
      'False displays a conversation preview without creating an Output file. Normal conversation/execution history still applies.',
    ),
  path: agentPlace.path.optional(),
  pathBase: agentPlace.pathBase,
  artifact: OfficeDocumentSchema.optional().describe(
    'Generate an Office file. Supports docx and pptx. Saved replacement only; no text append/edit. Images contain base64 PNG/JPEG bytes, never a URL.',
  ),
  report: UiReportSchema.optional().describe('Interactive UI. Provide either report or content, not both.'),
  content: text(0, MAX_OUTPUT_WRITE_CHARS)
    .optional()
    .describe(
      'Actual UTF-8 document/file content. Markdown, CSV, JSON and plain text are saved directly, not wrapped in UI JSON.',
    ),
  title: text(1, 160).optional().describe('Optional heading for an unsaved text preview.'),
  mode: editFields.mode.optional(),
  find: editFields.find,
  expectedMatches: editFields.expectedMatches,
});
type Fields = z.output<typeof fields>;

/** What an agent presents: an Office document, a saved text or report, or a preview that is not saved. */
export const RenderUiSchema = fields.superRefine((request, { addIssue }) => {
  for (const message of faults(request)) addIssue(issue(message));
  if (request.artifact || !request.save) return;
  const written = AgentOutputWriteSchema.safeParse(outputWriteOf(request));
  for (const { path, message } of written.error?.issues ?? []) addIssue({ code: 'custom', path, message });
});
export type RenderUiSchema = z.output<typeof RenderUiSchema>;

/** The text write that a saved text or report comes to. */
export const outputWriteOf = ({ save, title, artifact, report, ...write }: Fields) => ({
  mode: 'override' as const,
  ...write,
  ...(report && { content: JSON.stringify(report) }),
});

function* faults(request: Fields): Iterable<string> {
  const { report, content, artifact, save, path, pathBase, title } = request;
  if ([report, content, artifact].filter((part) => part !== undefined).length !== 1) {
    yield 'Supply exactly one of report, content or artifact.';
  }
  const isEditing = [request.mode, request.find, request.expectedMatches].some((field) => field !== undefined);
  if (artifact) {
    if (!save || !hasArtifactEnding({ path: path ?? '', artifact })) {
      yield 'Generated Office files require save:true and a matching file extension.';
    }
    if (isEditing || title !== undefined) {
      yield 'Generated Office files replace the complete file; omit editing and title fields.';
    }
    return;
  }
  if (save) {
    if (path === undefined) yield 'Saved output requires path.';
    if (title !== undefined) yield 'title is only used for unsaved text previews.';
  } else if (isEditing || path !== undefined || pathBase !== undefined) {
    yield 'Unsaved previews do not accept paths or editing fields.';
  }
  if (report) yield* reportFaults(request, report);
}

function* reportFaults(request: Fields, report: UiReportSchema): Iterable<string> {
  const { save, path = '', mode, find, expectedMatches, title } = request;
  if (!fitsOneRequest(report)) yield REPORT_TOO_LONG;
  if (save && !isUiReport(path)) yield 'Interactive report path must end in .ui.json.';
  if (mode === 'edit' || find !== undefined || expectedMatches !== undefined) {
    yield 'Literal find/edit on interactive reports requires content.';
  }
  if (title !== undefined) yield 'Interactive previews use report.title.';
}
