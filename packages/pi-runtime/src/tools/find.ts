import { relative, resolve, sep } from 'node:path';
import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { type FileOperations, fileOperations } from './files.js';
import { globMatcher } from './glob.js';
import { displayPath, resolvePath } from './paths.js';
import { SearchTime } from './search-time.js';
import { walkFiles } from './walk.js';

const MAX_FILES = 1000;

export interface FindOperations extends Pick<FileOperations, 'exists'> {
  /** At most `limit` files below the folder that match, absolute or relative to the folder. */
  glob(pattern: string, folder: string, options: { limit: number; signal?: AbortSignal }): Promise<string[]>;
}

export const findOperations: FindOperations = {
  exists: fileOperations.exists,
  glob: async (pattern, folder, { limit, signal }) => {
    const matches = globMatcher(pattern);
    const files: string[] = [];
    for await (const file of walkFiles(folder, signal)) {
      if (matches(relative(folder, file).split(sep).join('/')) && files.push(file) >= limit) break;
    }
    return files;
  },
};

export function createFindToolDefinition(
  cwd: string,
  { operations = findOperations }: { operations?: FindOperations } = {},
): Tool {
  return builtinTool({
    name: 'find',
    label: 'Find files',
    description: `Find files by name, in a folder and all folders below it. Leaves out .git, node_modules and what .gitignore names, unless path itself points there. Shows up to ${MAX_FILES} files.`,
    parameters: {
      type: 'object',
      properties: {
        pattern: {
          type: 'string',
          description:
            'A glob pattern: "*.ts" finds by name at any depth, "src/**/*.{ts,tsx}" by the path from the folder on.',
        },
        path: { type: 'string', description: 'The folder to search. Default: the working folder.' },
        limit: { type: 'integer', minimum: 1, description: `How many files to show. Default: ${MAX_FILES}.` },
      },
      required: ['pattern'],
      additionalProperties: false,
    },
    async run({ pattern, path = '.', limit = MAX_FILES }, signal) {
      const folder = resolvePath(cwd, path);
      if (!(await operations.exists(folder))) throw new Error(`${path} does not exist.`);
      const most = Math.min(limit, MAX_FILES);
      const time = new SearchTime(signal);
      const files = await operations.glob(pattern, folder, { limit: most + 1, signal: time.signal }).catch((error) => {
        throw time.isOver ? new Error(time.notice) : error;
      });
      if (files.length === 0) return textResult('No files found.');
      const shown = files.slice(0, most).map((file) => displayPath(cwd, resolve(folder, file)));
      if (files.length > most) shown.push('', `[There are more than ${most} files. Narrow the pattern or the path.]`);
      return textResult(shown.join('\n'));
    },
  });
}
