import { join } from 'node:path';
import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { type FileOperations, fileOperations } from './files.js';
import { resolvePath } from './paths.js';

const MAX_ENTRIES = 500;

export type LsOperations = Pick<FileOperations, 'exists' | 'stat' | 'readdir'>;

export function createLsToolDefinition(
  cwd: string,
  { operations = fileOperations }: { operations?: LsOperations } = {},
): Tool {
  return builtinTool({
    name: 'ls',
    label: 'List folder',
    description: `List what is in a folder, hidden files included, sorted by name. Folders end with "/". Shows up to ${MAX_ENTRIES} entries.`,
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string', description: 'The folder. Default: the working folder.' },
        limit: { type: 'integer', minimum: 1, description: `How many entries to show. Default: ${MAX_ENTRIES}.` },
      },
      required: [],
      additionalProperties: false,
    },
    async run({ path = '.', limit = MAX_ENTRIES }, signal) {
      const folder = resolvePath(cwd, path);
      if (!(await operations.exists(folder))) throw new Error(`${path} does not exist.`);
      if (!(await operations.stat(folder)).isDirectory()) throw new Error(`${path} is a file. Read it with read.`);

      const names = (await operations.readdir(folder)).sort();
      const shown: string[] = [];
      for (const name of names.slice(0, Math.min(limit, MAX_ENTRIES))) {
        signal?.throwIfAborted();
        const isFolder = await operations.stat(join(folder, name)).then(
          (status) => status.isDirectory(),
          () => false, // a link to nothing, or gone by now
        );
        shown.push(isFolder ? `${name}/` : name);
      }
      if (shown.length === 0) return textResult('[The folder is empty.]');
      if (shown.length < names.length) {
        shown.push('', `[${shown.length} of ${names.length} entries. Look for the others with find and a pattern.]`);
      }
      return textResult(shown.join('\n'));
    },
  });
}
