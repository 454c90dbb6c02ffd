import { cutText } from '../../kernel/text.js';

export interface TextChunk {
  readonly text: string;
  /** Where the chunk begins in the text that was split. */
  readonly start: number;
}

/** Where to cut, the best place first, and the share of a chunk that must lie before the cut. */
const boundaries = [
  ['\n\n', 0.35],
  ['\n', 0.25],
  [' ', 0.5],
] as const;

/** Chunks of at most `maximum` characters, which give the text when they are put together. */
export function splitTextOnBoundaries(text: string, maximum = 1_600): TextChunk[] {
  const chunks: TextChunk[] = [];
  let start = 0;
  while (text.length - start > maximum) {
    const chunk = cutAtBoundary(cutText(text, { units: maximum }, start), maximum);
    chunks.push({ text: chunk, start });
    start += chunk.length;
  }
  return [...chunks, { text: text.slice(start), start }];
}

function cutAtBoundary(window: string, maximum: number): string {
  for (const [boundary, share] of boundaries) {
    const at = window.lastIndexOf(boundary);
    if (at >= share * maximum) return window.slice(0, at + boundary.length);
  }
  return window;
}
