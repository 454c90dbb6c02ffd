import type { OutputDiagnosticsSchema } from '../../outputs/output-result.js';
import { isUiReport, MAX_SAVED_UI_REPORT_CHARS, parseUiReport } from '../ui-report.js';
import { parseCsvRecords } from './csv-records.js';
import { diagnoseUiReport } from './ui-report.js';
import { finalize, visualWidth } from './warnings.js';

/** Judges a text file by the kind that its name tells. Other kinds are always good. */
export function diagnoseTextOutput(path: string, text: string): OutputDiagnosticsSchema {
  if (isUiReport(path)) return diagnoseReportText(text);
  if (/\.md$/i.test(path)) return finalize(markdownWarnings(text));
  if (/\.csv$/i.test(path)) return finalize(csvWarnings(text));
  return finalize([]);
}

function diagnoseReportText(text: string): OutputDiagnosticsSchema {
  try {
    return diagnoseUiReport(parseUiReport(text, MAX_SAVED_UI_REPORT_CHARS));
  } catch {
    return finalize([]); // no report: whoever writes it refuses it
  }
}

function* markdownWarnings(text: string): Iterable<string> {
  const prose = text
    .replace(/```[\s\S]*?(?:```|$)/g, '')
    .replace(/~~~[\s\S]*?(?:~~~|$)/g, '')
    .trim();
  const width = visualWidth(prose);
  if (width > 800 && !/^#{1,6}\s/m.test(prose)) {
    yield `Markdown structure: long prose (${width} visual width) has no Markdown headings (#); add section headings for readability.`;
  }
  const paragraphs = prose
    .split(/\n\s*\n/)
    .map((block) => block.trim())
    .filter((block) => !/^(?:[-#*|]|\d+\.\s)/.test(block));
  if (paragraphs.some((block) => visualWidth(block) > 600)) {
    yield 'Markdown density: a single paragraph exceeds 600 visual width; split into shorter paragraphs, bullet lists, or tables.';
  }
}

function* csvWarnings(text: string): Iterable<string> {
  const { records, unclosedQuote } = parseCsvRecords(text);
  if (unclosedQuote) {
    yield 'CSV syntax: file contains an unclosed double-quoted field; close or escape quotes so rows parse cleanly.';
  }
  const [header, ...rows] = records;
  if (!header) {
    yield 'CSV completeness: file is empty; include a header row and data rows.';
  } else if (rows.length === 0) {
    yield 'CSV completeness: file contains only 1 CSV record (header without data rows).';
  } else {
    const odd = records.findIndex(({ length }) => length !== header.length);
    if (odd < 0) return;
    yield `CSV structure: record ${odd + 1} has ${records[odd]?.length} columns, expected ${header.length} to match the header row.`;
  }
}
