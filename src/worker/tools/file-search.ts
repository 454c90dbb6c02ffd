import { resolve } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { globMatcher, type TextMatcher, type ToolResult, textMatcher } from '@ulmira/pi-runtime';
import { cutText } from '../../kernel/text.js';
import { type FoundFile, type GuardedFiles, MAX_SEARCHED_BYTES } from './guarded-files.js';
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
  const found = await files.filesBelow(start, signal);
  const matcher = textMatcher(pattern, { ignoreCase, literal });
  const isWanted = glob === undefined ? () => true : globMatcher(glob);
  const radius = Math.min(Math.max(context, 0), MAX_CONTEXT);
  const most = Math.min(Math.max(limit, 1), MAX_LINES);

  const lines: string[] = [];
  let unread = 0;
  const contents = readAhead(
    found.filter(({ name }) => isWanted(name)),
    (file) =>
      files.read(file, MAX_SEARCHED_BYTES).catch((error) => {
        if (file === start) throw error;
        return undefined;
      }),
  );
  for await (const { name, bytes } of contents) {
    signal?.throwIfAborted();
    if (!bytes) unread += 1;
    if (!bytes || bytes.includes(0)) continue;
    for await (const match of matchesIn(bytes, matcher, signal)) {
      for (const line of linesAround(bytes, match, radius)) {
        lines.push(`${name}:${line.number}:${cutText(textOf(bytes, line), { units: MAX_LINE_CHARS })}`);
      }
      if (lines.length >= most) return resultOf(lines, unread, true);
    }
  }
  return resultOf(lines, unread, false);
}

/** Reads some files while the ones before them are searched. */
async function* readAhead(found: readonly FoundFile[], read: (path: string) => Promise<Buffer | undefined>) {
  const waiting: { name: string; content: Promise<Buffer | undefined> }[] = [];
  for (const { path, name } of found) {
    waiting.push({ name, content: read(path) });
    const next = waiting.length > FILES_AHEAD ? waiting.shift() : undefined;
    if (next) yield { name: next.name, bytes: await next.content };
  }
  for (const { name, content } of waiting) yield { name, bytes: await content };
}

async function* matchesIn(bytes: Buffer, matcher: TextMatcher, signal?: AbortSignal): AsyncGenerator<Line> {
  let turn = performance.now();
  for (const line of linesOf(bytes)) {
    for (const part of partsOf(line, matcher.longestLine)) {
      if (performance.now() - turn > TURN_MS) {
        await nextTurn();
        signal?.throwIfAborted();
        turn = performance.now();
      }
      if (!matcher.test(textOf(bytes, part))) continue;
      yield line;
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

const textOf = (bytes: Buffer, { start, end }: Line): string => bytes.toString('utf8', start, end).replace(/\r$/, '');

function resultOf(lines: readonly string[], unread: number, isCut: boolean): ToolResult {
  const all = lines.join('\n') || 'No matches found.';
  const linesTruncated = isCut || all.length > MAX_RESULT_CHARS;
  let text = cutText(all, { units: MAX_RESULT_CHARS });
  if (linesTruncated) text += '\n[Results truncated; narrow your search.]';
  if (unread > 0) text += `\n[Files that could not be read: ${unread}.]`;
  return { content: [{ type: 'text', text }], details: { linesTruncated } };
}
