import { dirname } from 'node:path';
import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { type FileOperations, fileOperations } from './files.js';
import { resolvePath } from './paths.js';

export type WriteOperations = Pick<FileOperations, 'mkdir' | 'writeFile'>;

export function createWriteToolDefinition(
  cwd: string,
  { operations = fileOperations }: { operations?: WriteOperations } = {},
): Tool {
  return builtinTool({
    name: 'write',
    label: 'Write file',
    executionMode: 'sequential',
    description:
      'Create a text file, or replace the whole content of one. Missing folders are created. To change parts of a file use edit.',
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string', description: 'The file, absolute or relative to the working folder.' },
        content: { type: 'string', description: 'The complete text of the file.' },
      },
      required: ['path', 'content'],
      additionalProperties: false,
    },
    async run({ path, content }, signal) {
      const file = resolvePath(cwd, path);
      await operations.mkdir(dirname(file));
      signal?.throwIfAborted();
      await operations.writeFile(file, content);
      return textResult(`Wrote ${Buffer.byteLength(content)} bytes to ${path}.`);
    },
  });
}
