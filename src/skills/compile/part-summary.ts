import { cutText } from '../../kernel/text.js';
import type { SourceDocument } from './nav-document.js';

const MAX_SUMMARY_CHARS = 400;

export function summaryLine(pieces: readonly string[]): string {
  const short = pieces.filter(Boolean).map((piece) => cutText(piece, { units: MAX_SUMMARY_CHARS }));
  return cutText(short.join(', '), { units: MAX_SUMMARY_CHARS });
}

/** The reference text of a chapter, below the line that tells its place; undefined where there is no such line. */
export function textBelowPartLine(content: string): string | undefined {
  const [line] = /^Part \d+\/\d+\..*\n\n/m.exec(content) ?? [];
  return line && content.slice(content.indexOf(line) + line.length);
}

/** The first `count` different texts that match. */
export const firstMatches = (text: string, pattern: RegExp, count: number): string[] =>
  [...new Set(Array.from(text.matchAll(pattern), ([match, inner]) => inner ?? match))].slice(0, count);

/** What a chapter is about, in one line. */
export function partSummary({ summary, content }: SourceDocument): string {
  if (summary) return summaryLine([summary]);
  const text = textBelowPartLine(content) ?? content;
  const headings = Array.from(text.matchAll(/^[A-Z][A-Z ]{2,40}$/gm), ([heading]) => heading).slice(0, 3);
  const flags = firstMatches(text, /--[a-z][a-z-]+/g, 7);
  return summaryLine([...headings, ...flags]) || 'Description / examples / continued reference';
}
