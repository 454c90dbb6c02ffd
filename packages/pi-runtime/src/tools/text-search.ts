import { setImmediate as nextTurn } from 'node:timers/promises';
import { binaryKind, type FileContent, textPiecesOf } from './content.js';
import { MAX_BYTES } from './limits.js';
import type { TextMatcher } from './text-matcher.js';

const SHOWN_CHARACTERS = 500;

export interface SearchOptions {
  readonly matcher: TextMatcher;
  /** How many lines to show before and after each match. */
  readonly context: number;
  readonly limit: number;
}

/** Searches one file after the other and gathers the matching lines. */
export class TextSearch {
  readonly lines: string[] = [];
  /** There is another match, which is not among the lines. */
  hasMore = false;
  private matches = 0;
  private bytes = 0;

  constructor(private readonly options: SearchOptions) {}

  async search(name: string, content: FileContent, signal?: AbortSignal): Promise<void> {
    const { matcher, context, limit } = this.options;
    let before: string[] = [];
    let after = 0;
    let lastShown = 0;
    for await (const { first, lines } of linesOf(content, matcher.longestLine, signal)) {
      for (const [index, line] of lines.entries()) {
        const number = first + index;
        if (matcher.test(line)) {
          if (this.matches >= limit || this.bytes > MAX_BYTES) {
            this.hasMore = true;
            return;
          }
          this.matches += 1;
          if (context > 0 && this.lines.length > 0 && number - before.length > lastShown + 1) this.lines.push('--');
          for (const [place, text] of before.entries())
            this.show(`${name}-${number - before.length + place}- `, text, 0);
          this.show(`${name}:${number}: `, line, matcher.indexIn(line));
          before = [];
          after = context;
          lastShown = number;
        } else if (after > 0) {
          this.show(`${name}-${number}- `, line, 0);
          after -= 1;
          lastShown = number;
        } else if (context > 0) {
          before.push(line);
          if (before.length > context) before.shift();
        }
      }
    }
  }

  /** Of a long line only the surroundings of the match. */
  private show(head: string, line: string, match: number): void {
    const start = line.length > SHOWN_CHARACTERS ? Math.max(0, match - SHOWN_CHARACTERS / 4) : 0;
    const part = line.slice(start, start + SHOWN_CHARACTERS).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
    const text = `${start > 0 ? '…' : ''}${part}${start + SHOWN_CHARACTERS < line.length ? '…' : ''}`;
    this.lines.push(head + text);
    this.bytes += Buffer.byteLength(text) + head.length;
  }
}

interface Lines {
  /** Number of the first line, counted from 1. */
  readonly first: number;
  readonly lines: readonly string[];
}

/** Nothing for a binary file; a line that is too long in parts of the same number. */
async function* linesOf(content: FileContent, longest: number, signal?: AbortSignal): AsyncGenerator<Lines> {
  const decoder = new TextDecoder();
  let first = 1;
  let rest = '';
  let isStart = true;
  for await (const piece of textPiecesOf(content, signal)) {
    if (isStart && binaryKind(piece)) return;
    isStart = false;
    const text = decoder.decode(piece, { stream: true });
    const end = text.lastIndexOf('\n') + 1;
    if (end > 0) {
      const lines = (rest + text.slice(0, end)).replaceAll('\r\n', '\n').slice(0, -1).split('\n');
      yield { first, lines };
      first += lines.length;
      rest = '';
    }
    for (rest += text.slice(end); rest.length > longest; rest = rest.slice(longest)) {
      yield { first, lines: [rest.slice(0, longest)] };
      await nextTurn();
    }
  }
  if (rest) yield { first, lines: [rest] };
}
