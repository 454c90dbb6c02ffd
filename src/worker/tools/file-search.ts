import { resolve } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { globMatcher, type TextMatcher, type ToolResult, textMatcher, toUtf8 } from '@ulmira/pi-runtime';
import { PAGE_WITHOUT_TEXT } from '../../formats/documents/missing-text.js';
import { DocumentReader, isDocument } from '../../formats/documents/read-document.js';
import { isMissing } from '../../kernel/errors.js';
import { cutText } from '../../kernel/text.js';
import type { FoundFile, GuardedFiles } from './guarded-files.js';
import { type Line, linesAround, linesOf } from './text-lines.js';

export interface SearchRequest {
  readonly pattern: string;
  readonly path?: string;
  readonly glob?: string;
  readonly ignoreCase?: boolean;
  readonly literal?: boolean;
  /** Lines to show before and after each match. */
  readonly context?: number;
  readonly limit?: number;
}

const MAX_PATTERN_CHARS = 256;
const MAX_CONTEXT = 5;
const MAX_LINES = 200;
const MAX_LINE_CHARS = 1_000;
const MAX_RESULT_CHARS = 20_000;
/** Each can take 64 MiB of memory. */
const FILES_AHEAD = 4;
/** How long a search may unpack documents. */
const DOCUMENTS_MS = 30_000;
/** How long a search may keep the process from hearing anything, the word to stop included. */
const TURN_MS = 20;

/** Shows the lines that match, of the file or of all text files below the folder. */
export async function searchFiles(
  files: GuardedFiles,
  root: string,
  { pattern, path = '.', glob, ignoreCase, literal, context = 0, limit = 100 }: SearchRequest,
  signal?: AbortSignal,
): Promise<ToolResult> {
  if (pattern.length > MAX_PATTERN_CHARS) {
    throw new Error(`Search pattern is limited to ${MAX_PATTERN_CHARS} characters.`);
  }
  const start = resolve(root, path);
  const found = await files.filesBelow(start, signal).catch((error) => {
    throw isMissing(error) ? new Error(`${path} does not exist.`) : error;
  });
  const matcher = textMatcher(pattern, { ignoreCase, literal });
  const isWanted = glob === undefined ? () => true : globMatcher(glob);
  const radius = Math.min(Math.max(context, 0), MAX_CONTEXT);
  const most = Math.min(Math.max(limit, 1), MAX_LINES);

  const turns = new Turns(signal);
  const documents = new DocumentReader();
  const over = new AbortController();
  const reading = signal ? AbortSignal.any([signal, over.signal]) : over.signal;
  const end = performance.now() + DOCUMENTS_MS;
  const textIn = async ({ name }: FoundFile, bytes: Buffer) => {
    if (!isDocument(name)) return toUtf8(bytes);
    if (performance.now() > end) {
      gaps.late += 1;
      return Buffer.alloc(0);
    }
    const text = await documents.read(bytes, reading);
    if (text?.includes(PAGE_WITHOUT_TEXT)) gaps.partly += 1;
    return text === undefined ? toUtf8(bytes) : Buffer.from(text);
  };
  const lines: string[] = [];
  const shown = new Set<FoundFile>();
  const gaps = { unread: 0, late: 0, partly: 0 };
  const contents = readAhead(
    found.filter(({ name }) => isWanted(name)),
    (file) =>
      files
        .readFound(file)
        .then((bytes) => textIn(file, bytes))
        .catch((error) => {
          if (file.path === start) throw error;
          return undefined;
        }),
  );
  try {
    for await (const { file, bytes } of contents) {
      if (turns.isOver) await turns.next();
      if (!bytes) gaps.unread += 1;
      if (!bytes || bytes.includes(0)) continue;
      for await (const match of matchesIn(bytes, matcher, turns)) {
        shown.add(file);
        for (const line of linesAround(bytes, match.line, radius)) {
          const text = line.number === match.line.number ? textAround(bytes, match) : beginningOf(bytes, line);
          lines.push(`${file.name}:${line.number}:${text}`);
        }
        if (lines.length >= most) break;
      }
      if (lines.length >= most) break;
    }
  } finally {
    over.abort(); // for those that were read ahead
    void documents.close();
  }
  await files.release([...shown]);
  return resultOf(lines, gaps, lines.length >= most);
}

/** Reads some files while the ones before them are searched. */
async function* readAhead(found: readonly FoundFile[], read: (file: FoundFile) => Promise<Buffer | undefined>) {
  const waiting: { file: FoundFile; content: Promise<Buffer | undefined> }[] = [];
  for (const file of found) {
    waiting.push({ file, content: read(file) });
    const next = waiting.length > FILES_AHEAD ? waiting.shift() : undefined;
    if (next) yield { file: next.file, bytes: await next.content };
  }
  for (const { file, content } of waiting) yield { file, bytes: await content };
}

interface Match {
  readonly line: Line;
  /** Where the match begins in the file. */
  readonly at: number;
}

/** Lets others work now and then. */
class Turns {
  private since = performance.now();

  constructor(private readonly signal?: AbortSignal) {}

  get isOver(): boolean {
    return performance.now() - this.since > TURN_MS;
  }

  /** Fails when the search is stopped. */
  async next(): Promise<void> {
    await nextTurn();
    this.signal?.throwIfAborted();
    this.since = performance.now();
  }
}

async function* matchesIn(bytes: Buffer, matcher: TextMatcher, turns: Turns): AsyncGenerator<Match> {
  for (const line of linesOf(bytes)) {
    for (const part of partsOf(line, matcher.longestLine)) {
      if (turns.isOver) await turns.next();
      const text = textOf(bytes, part);
      if (!matcher.test(text)) continue;
      yield { line, at: part.start + Buffer.byteLength(text.slice(0, matcher.indexIn(text))) };
      break;
    }
  }
}

/** What is too long for the matcher goes through it in parts. They overlap, so that no word is lost at an edge. */
function* partsOf(line: Line, longest: number): Generator<Line> {
  for (let { start } = line; ; start += Math.ceil(longest / 2)) {
    const end = Math.min(start + longest, line.end);
    yield { ...line, start, end };
    if (end === line.end) return;
  }
}

/** The line, or of a long one what stands around the match. */
function textAround(bytes: Buffer, { line, at }: Match): string {
  const isShown = line.end - line.start <= MAX_LINE_CHARS || at - line.start < MAX_LINE_CHARS / 2;
  if (isShown) return beginningOf(bytes, line);
  let start = at - MAX_LINE_CHARS / 4;
  while (((bytes[start] ?? 0) & 0xc0) === 0x80) start += 1; // never in the middle of a character
  return cutText(`…${beginningOf(bytes, { ...line, start })}`, { units: MAX_LINE_CHARS });
}

/** Decodes no more than is shown: there are lines of many megabytes. */
const beginningOf = (bytes: Buffer, { start, end, number }: Line): string =>
  cutText(textOf(bytes, { number, start, end: Math.min(end, start + 4 * MAX_LINE_CHARS) }), { units: MAX_LINE_CHARS });

const textOf = (bytes: Buffer, { start, end }: Line): string => bytes.toString('utf8', start, end).replace(/\r$/, '');

/** Files that were not searched, or not as a whole. */
interface Gaps {
  readonly unread: number;
  readonly late: number;
  readonly partly: number;
}

function resultOf(lines: readonly string[], { unread, late, partly }: Gaps, isCut: boolean): ToolResult {
  const all = lines.join('\n') || 'No matches found.';
  const linesTruncated = isCut || all.length > MAX_RESULT_CHARS;
  let text = cutText(all, { units: MAX_RESULT_CHARS });
  if (linesTruncated) text += '\n[Results truncated; narrow your search.]';
  if (unread > 0) text += `\n[Files that could not be read: ${unread}.]`;
  if (late > 0) text += `\n[Documents for which no time was left: ${late}. Search fewer at a time.]`;
  if (partly > 0) text += `\n[Documents with pages that have no text and may be scanned: ${partly}.]`;
  return { content: [{ type: 'text', text }], details: { linesTruncated } };
}
