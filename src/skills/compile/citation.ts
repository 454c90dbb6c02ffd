import { cutText } from '../../kernel/text.js';
import type { SourceCitation } from './nav-document.js';

/** Cites the line in which the first of the candidates stands that occurs at all; else what stands at `otherwise`. */
export function findQuoteInSource(
  source: string,
  candidates: readonly (string | undefined)[],
  otherwise = 0,
): SourceCitation {
  for (const candidate of candidates) {
    const at = candidate?.trim() ? source.indexOf(candidate) : -1;
    if (at < 0) continue;
    const start = at && source.lastIndexOf('\n', at - 1) + 1;
    const quote = cutText(source, { units: 240 }, start);
    return { start, quote: quote.trimEnd() || quote.slice(0, 120) };
  }
  const start = Math.max(0, Math.min(otherwise, source.length - 1));
  return { start, quote: cutText(source, { units: 200 }, start) };
}
