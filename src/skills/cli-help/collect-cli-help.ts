import { homedir } from 'node:os';
import { parse } from 'node:path';
import { ProgramError, type ProgramOutput, runProgram } from '../../kernel/run-program.js';
import type { SourceDocument } from '../compile/nav-document.js';
import { helpCommands } from './help-commands.js';
import { type HelpPage, helpDocuments, inParts } from './help-pages.js';

const MAX_CALLS = 100;
const MAX_TIME_MS = 60_000;
const MAX_CALL_MS = 15_000;
const MAX_OUTPUT_BYTES = 262_144;
const MAX_PAGE_BYTES = 12_000;
const MAX_BYTES = 120_000;
const MAX_PARTS = 150;
const MAX_DEPTH = 6;
const MAX_NAMED = 50;

// biome-ignore lint/suspicious/noControlCharactersInRegex: colours begin with one
const colours = /\x1b\[[\d;]*m/g;
const takesCommand = /[<[{] ?(?:sub-?)?command\b|\bCOMMAND \.\.\./i;

/**
 * Asks a program for its help, and for that of every command that it lists, until a budget is spent. What was not read is
 * told in the result.
 */
export async function collectCliHelp(executable: string, signal?: AbortSignal): Promise<SourceDocument[]> {
  const deadline = performance.now() + MAX_TIME_MS;
  const queue: (readonly string[])[] = [[]];
  const pages: HelpPage[] = [];
  const gaps: string[] = [];
  const helps = new Map<string, string>();
  const withoutOwn: (readonly string[])[] = [];
  let [calls, bytes, parts] = [0, 0, 0];

  while (calls < MAX_CALLS && bytes < MAX_BYTES && performance.now() < deadline) {
    const path = queue.shift();
    if (!path) break;
    calls++;
    const name = path.join(' ');
    const help = await helpOf(executable, path, deadline, signal);
    signal?.throwIfAborted();
    if (!help && path.length === 0) {
      throw new Error(
        'Could not read CLI help within 15 seconds. Check the installed executable or import its help text.',
      );
    }
    if (!help) {
      gaps.push(`${name}: help unavailable (failed, empty, oversized or timed out).`);
      continue;
    }
    if (help === helps.get(path.slice(0, -1).join(' '))) {
      withoutOwn.push(path);
      continue;
    }
    helps.set(name, help);

    const text = cutBytes(help, Math.min(MAX_PAGE_BYTES, MAX_BYTES - bytes));
    if (text !== help) {
      gaps.push(`${name || 'root'}: help text truncated; import full documentation for remaining details.`);
    }
    const count = inParts(text).length;
    if (parts + count > MAX_PARTS) {
      queue.unshift(path);
      gaps.push(`Detail document limit reached (${MAX_PARTS} parts).`);
      break;
    }
    parts += count;
    bytes += Buffer.byteLength(text);
    pages.push({ path, text });

    const commands = helpCommands(help);
    if (path.length === 0 && commands.length === 0 && takesCommand.test(help)) {
      gaps.push('root: it takes commands, but its help lists them in an unknown form.');
    }
    if (path.length < MAX_DEPTH) queue.push(...commands.map((command) => [...path, command]));
    else if (commands.length > 0) gaps.push(`${name}: nested commands omitted at depth limit.`);
  }
  if (withoutOwn.length > 0) gaps.push(`Without help of their own: ${named(withoutOwn)}.`);
  if (queue.length > 0) {
    gaps.push(`Not collected within the 100-call / 60-second / 120 KB budget: ${named(queue)}.`);
  }
  return helpDocuments(pages, gaps);
}

/** Undefined when the program gave none, for whatever reason. */
async function helpOf(
  executable: string,
  path: readonly string[],
  deadline: number,
  signal: AbortSignal | undefined,
): Promise<string | undefined> {
  const { PATH, HOME, SystemRoot } = process.env;
  try {
    return textOf(
      await runProgram(executable, {
        args: [...path, '--help'],
        cwd: parse(homedir()).root, // there is nothing that a command could take for its own
        env: { PATH, HOME, SystemRoot, NO_COLOR: '1', PAGER: 'cat', GH_PAGER: 'cat', GH_PROMPT_DISABLED: '1' },
        timeoutMs: Math.max(1, Math.min(MAX_CALL_MS, deadline - performance.now())),
        maxBytes: MAX_OUTPUT_BYTES,
        signal,
      }),
    );
  } catch (error) {
    // Some programs print their help and end as if nobody had asked for it.
    const text = error instanceof ProgramError && error.code === 'exit' ? textOf(error.output) : undefined;
    return text && /^\s*usage\b/im.test(text) ? text : undefined; // the caller names the page as missing
  }
}

function textOf({ stdout, stderr }: ProgramOutput): string | undefined {
  const output = stdout.length > 0 ? stdout : stderr;
  return output.toString('utf8').replace(colours, '').trim() || undefined;
}

/** The first bytes as text; of a character that they split, U+FFFD stays. */
const cutBytes = (text: string, count: number): string =>
  Buffer.byteLength(text) > count ? Buffer.from(text).subarray(0, count).toString('utf8') : text;

function named(paths: readonly (readonly string[])[]): string {
  const names = paths.slice(0, MAX_NAMED).map((path) => path.join(' '));
  return names.join(', ') + (paths.length > MAX_NAMED ? ` and ${paths.length - MAX_NAMED} more` : '');
}
