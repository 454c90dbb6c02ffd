import { fileName } from '../../contracts/file-name.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import { isUiReport, MAX_SAVED_UI_REPORT_CHARS, parseUiReport } from '../../contracts/reports/ui-report.js';

/** Either a file that was published, or a preview that is not saved yet. */
export interface ResultSource {
  output?: OutputWriteResultSchema | undefined;
  preview?: UiPreview | undefined;
}

export type ResultKind = 'report' | 'html' | 'markdown' | 'plain' | 'other';

/** What the card can make of it. Of "other" it reads nothing. */
export function kindOf({ output, preview }: ResultSource): ResultKind {
  const path = output?.path ?? '';
  if (preview?.kind === 'report' || isUiReport(path)) return 'report';
  if (/\.html?$/i.test(path)) return 'html';
  if (preview || /\.md$/i.test(path)) return 'markdown';
  return /\.(txt|json|csv|log)$/i.test(path) ? 'plain' : 'other';
}

/** The text of a preview, as it would be saved. */
export const contentOf = (preview: UiPreview): string =>
  preview.kind === 'report' ? JSON.stringify(preview.report) : preview.content;

/** Words of whoever made it, which are never translated. */
export function titleOf({ output, preview }: ResultSource, text: string): string {
  if (preview) return preview.kind === 'report' ? preview.report.title : preview.title;
  const path = output?.path ?? '';
  const heading = /^#[^\S\n]+(.+)$/m.exec(text)?.[1];
  return reportTitle(path, text) || heading?.trim() || fileName(path) || 'Result';
}

function reportTitle(path: string, text: string): string | undefined {
  if (!text || !isUiReport(path)) return undefined;
  try {
    return parseUiReport(text, MAX_SAVED_UI_REPORT_CHARS).title;
  } catch {
    return undefined; // the report says so itself
  }
}

/** Of a text that is nothing but a table. */
const columnsOf = (table: string): string =>
  table
    .trim()
    .split('\n', 1)
    .join()
    .split('|')
    .flatMap((cell) => cell.trim() || [])
    .join(' · ');

const MAX_SUMMARY_CHARS = 180;

/** The beginning of a text on one line, without its title, its tables and its marks. */
export function summaryOf(text: string): string {
  const body = text.replace(/^#[^\S\n].*\n*/, '');
  const words = body.replace(/^[^\S\n]*\|.*$/gm, '').trim() || columnsOf(body);
  const line = words
    .replace(/[#*`>]/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  if (line.length <= MAX_SUMMARY_CHARS) return line;
  return `${line.slice(0, MAX_SUMMARY_CHARS).replace(/[\ud800-\udbff]$/, '')}…`; // half a character would be none
}
