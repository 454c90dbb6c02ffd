import { isUtf8 } from 'node:buffer';
import { Refusal } from '../contracts/operation.js';
import type { OutputWriteSchema } from '../contracts/outputs/output-write.js';
import { mergeUiReports, UiReportSourceMismatchError } from '../contracts/reports/report-merge.js';
import {
  isUiReport,
  MAX_SAVED_UI_REPORT_CHARS,
  MAX_UI_REPORT_CHARS,
  parseUiReport,
} from '../contracts/reports/ui-report.js';
import { FileRefused, readRegularFile } from '../kernel/regular-file.js';
import { MAX_FILE_BYTES } from './limits.js';

/** The text of an output file with its byte-order mark, so that it encodes to the same bytes; undefined without a file. */
export async function readOutputText(path: string): Promise<string | undefined> {
  const file = await readRegularFile(path, MAX_FILE_BYTES).catch((error) => {
    if (!(error instanceof FileRefused)) throw error;
    throw new Refusal('OUTPUT_WRITE_FAILED', 'Only UTF-8 text files up to 1 MiB are supported.');
  });
  if (file && !isUtf8(file.bytes)) {
    throw new Refusal('OUTPUT_WRITE_FAILED', 'The existing file is not valid UTF-8 text.');
  }
  return file?.bytes.toString('utf8');
}

/** The whole text that a write makes of the file as it is. */
export function composedContent(request: OutputWriteSchema, previous: string | undefined): string {
  const { path, mode } = request;
  if (previous === undefined && mode !== 'override') {
    throw new Refusal('OUTPUT_NOT_FOUND', 'Editing modes require an existing file. Use override to create it.');
  }
  const content = changed(request, previous ?? '');
  requireOpenable(path, content);
  if (isUiReport(path) && !isReport(content, mode === 'override' ? MAX_UI_REPORT_CHARS : MAX_SAVED_UI_REPORT_CHARS)) {
    const detail =
      'Invalid interactive report. Use schemaVersion 1, supported components, a valid tree and at most 32000 characters per write.';
    throw new Refusal('INVALID_REQUEST', detail);
  }
  if (Buffer.byteLength(content) > MAX_FILE_BYTES) {
    throw new Refusal('OUTPUT_WRITE_FAILED', 'The updated file would exceed 1 MiB. Nothing was published.');
  }
  return content;
}

const document = 'Save Markdown or HTML instead; Convert to report makes a PDF of it.';
const picture = 'Save a drawing as SVG instead.';
const office = 'Word and PowerPoint files (.docx, .pptx) are made from an artifact, and tables are saved as CSV.';

/** Of formats that are no text: how the few texts begin that their programs open all the same, and what to do else. */
const binaryFormats: Readonly<Record<string, readonly [opens: RegExp | undefined, instead: string]>> = {
  pdf: [/^%PDF-/, document],
  png: [undefined, picture],
  jpg: [undefined, picture],
  jpeg: [undefined, picture],
  gif: [undefined, picture],
  webp: [undefined, picture],
  doc: [/^\s*(\{\\rtf|<)/, office],
  xls: [/^\s*</, office],
  ppt: [undefined, office],
  zip: [undefined, 'Save the files one by one instead.'],
};

/** Refuses a text under a name that promises another kind of file: nothing could open it. */
function requireOpenable(path: string, content: string): void {
  const ending = /\.([a-z]+)$/i.exec(path)?.[1]?.toLowerCase() ?? '';
  if (!Object.hasOwn(binaryFormats, ending)) return;
  const [opens, instead] = binaryFormats[ending] ?? [];
  if (opens?.test(content)) return;
  throw new Refusal('INVALID_REQUEST', `No program opens a text that is saved as .${ending}. ${instead}`, ['path']);
}

function changed({ path, mode, content, find = '', expectedMatches = 1 }: OutputWriteSchema, previous: string): string {
  if (mode === 'override') return content;
  if (mode === 'edit') {
    const parts = previous.split(find);
    const found = parts.length - 1;
    if (found === expectedMatches) return parts.join(content);
    const detail = `Expected ${expectedMatches} literal matches, found ${found}. Read the file and specify the intended match count.`;
    throw new Refusal('OUTPUT_MATCH_CONFLICT', detail);
  }
  const combined = mode === 'append' ? previous + content : content + previous;
  return isUiReport(path) && !isReport(combined, MAX_SAVED_UI_REPORT_CHARS)
    ? (mergedReport(previous, content, mode) ?? combined)
    : combined;
}

/** Undefined when either is no report, or both together are none. */
function mergedReport(previous: string, content: string, mode: 'append' | 'prepend'): string | undefined {
  try {
    const saved = parseUiReport(previous, MAX_SAVED_UI_REPORT_CHARS);
    return JSON.stringify(mergeUiReports(saved, parseUiReport(content, MAX_UI_REPORT_CHARS), mode));
  } catch (error) {
    if (error instanceof UiReportSourceMismatchError) throw new Refusal('INVALID_REQUEST', error.message);
    return undefined;
  }
}

function isReport(text: string, maxChars: number): boolean {
  try {
    return parseUiReport(text, maxChars) !== undefined;
  } catch {
    return false;
  }
}
