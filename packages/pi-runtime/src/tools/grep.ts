import { basename, relative, sep } from 'node:path';
import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { type FileOperations, fileOperations } from './files.js';
import { globMatcher } from './glob.js';
import { displayPath, resolvePath } from './paths.js';
import { SearchTime } from './search-time.js';
import { textMatcher } from './text-matcher.js';
import { TextSearch } from './text-search.js';
import { walkFiles } from './walk.js';

const MAX_MATCHES = 100;
const MAX_CONTEXT = 20;
const FILES_AHEAD = 16;

export interface GrepOperations extends Pick<FileOperations, 'exists' | 'readFile'> {
  /** The file itself, or all files below the folder that a search should see. */
  files(start: string, signal?: AbortSignal): AsyncIterable<string>;
}

export const grepOperations: GrepOperations = { ...fileOperations, files: walkFiles };

export function createGrepToolDefinition(
  cwd: string,
  { operations = grepOperations }: { operations?: GrepOperations } = {},
): Tool {
  return builtinTool({
    name: 'grep',
    label: 'Search in files',
    description: `Search the lines of text files for a regular expression or a plain text. Gives "path:line number: text" for each match. Leaves out .git, node_modules and what .gitignore names, unless path itself points there.`,
    parameters: {
      type: 'object',
      properties: {
        pattern: {
          type: 'string',
          description: 'A regular expression, matched within one line; no lookahead and no backreferences.',
        },
        path: { type: 'string', description: 'The file or folder to search. Default: the working folder.' },
        glob: { type: 'string', description: 'Search only files that match, such as "*.ts" or "src/**/*.{ts,tsx}".' },
        ignoreCase: { type: 'boolean', description: 'Take capital and small letters as the same. Default: false.' },
        literal: { type: 'boolean', description: 'Take the pattern as plain text. Default: false.' },
        context: { type: 'integer', minimum: 0, description: 'Lines to show around each match. Default: 0.' },
        limit: { type: 'integer', minimum: 1, description: `How many matches to show. Default: ${MAX_MATCHES}.` },
      },
      required: ['pattern'],
      additionalProperties: false,
    },
    async run({ pattern, path = '.', glob, ignoreCase, literal, context = 0, limit = MAX_MATCHES }, signal) {
      const start = resolvePath(cwd, path);
      if (!(await operations.exists(start))) throw new Error(`${path} does not exist.`);
      const isWanted = glob === undefined ? () => true : globMatcher(glob);
      const matcher = textMatcher(pattern, { ignoreCase, literal });
      const search = new TextSearch({ matcher, context: Math.min(context, MAX_CONTEXT), limit });
      const time = new SearchTime(signal);
      const notices: string[] = [];
      let unread = 0;
      const files = readAhead(wantedFiles(), (file) => operations.readFile(file, time.signal));
      try {
        for await (const { file, content } of files) {
          try {
            await search.search(displayPath(cwd, file), await content, time.signal);
          } catch (error) {
            if (time.signal.aborted || file === start) throw error;
            unread += 1;
          }
          if (search.hasMore) break;
        }
      } catch (error) {
        if (!time.isOver) throw error;
        notices.push(time.notice);
      }
      if (search.hasMore) notices.push('There are more matches. Narrow the pattern, the path or the glob.');
      if (unread > 0) notices.push(`Files that could not be read: ${unread}.`);
      const found = search.lines.length > 0 ? search.lines.join('\n') : 'No matches found.';
      return textResult(notices.length > 0 ? `${found}\n\n[${notices.join(' ')}]` : found);

      async function* wantedFiles() {
        for await (const file of operations.files(start, time.signal)) {
          if (isWanted(relative(start, file).split(sep).join('/') || basename(file))) yield file;
        }
      }
    },
  });
}

/** Starts to read some files while the ones before them are searched. */
async function* readAhead<Content>(files: AsyncIterable<string>, read: (file: string) => Promise<Content>) {
  const waiting: { file: string; content: Promise<Content> }[] = [];
  for await (const file of files) {
    const content = read(file);
    content.catch(() => {}); // heard by whoever awaits it, if the search gets that far
    waiting.push({ file, content });
    const next = waiting.length >= FILES_AHEAD ? waiting.shift() : undefined;
    if (next) yield next;
  }
  yield* waiting;
}
