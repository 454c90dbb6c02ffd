import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { binaryKind, collect } from './content.js';
import { describeReplacements } from './diff.js';
import { type FileOperations, fileOperations } from './files.js';
import { explainMissing, resolvePath } from './paths.js';
import { applyReplacements, findReplacements } from './replace.js';

const MAX_BYTES = 16 * 1024 * 1024;

export type EditOperations = Pick<FileOperations, 'access' | 'readFile' | 'writeFile'>;

export function createEditToolDefinition(
  cwd: string,
  { operations = fileOperations }: { operations?: EditOperations } = {},
): Tool {
  return builtinTool({
    name: 'edit',
    label: 'Edit file',
    executionMode: 'sequential',
    description:
      'Change parts of a text file. Each edit replaces one passage, which must match the file exactly and stand in it only once. Give all changes of a file in one call: every oldText refers to the file as it is before the call, and either all edits are made or none.',
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string', description: 'The file, absolute or relative to the working folder.' },
        edits: {
          type: 'array',
          minItems: 1,
          items: {
            type: 'object',
            properties: {
              oldText: {
                type: 'string',
                description: 'The passage to replace, indentation included, with enough around it to be unique.',
              },
              newText: { type: 'string', description: 'What stands there afterwards. Empty to delete the passage.' },
            },
            required: ['oldText', 'newText'],
            additionalProperties: false,
          },
        },
      },
      required: ['path', 'edits'],
      additionalProperties: false,
    },
    async run({ path, edits }, signal) {
      const file = resolvePath(cwd, path);
      await operations.access(file).catch(explainMissing(path));
      const bytes = await collect(await operations.readFile(file, signal), MAX_BYTES, signal);
      if (!bytes) throw new Error(`${path} is larger than 16 MB. Change it with a command.`);
      const text = decode(bytes, path);
      const replacements = findReplacements(text, edits);
      const changed = applyReplacements(text, replacements);
      if (changed === text) throw new Error('Nothing would change: oldText and newText are the same.');
      signal?.throwIfAborted();
      await operations.writeFile(file, changed);
      const passages = edits.length === 1 ? 'one passage' : `${edits.length} passages`;
      return textResult(`Replaced ${passages} in ${path}.`, { diff: describeReplacements(text, replacements) });
    },
  });
}

/** A text in another encoding would be damaged by writing it back. */
function decode(bytes: Uint8Array, path: string): string {
  const binary = binaryKind(bytes);
  if (binary) throw new Error(`${path} is ${binary}, not text.`);
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes); // keeps the byte-order mark
  } catch (error) {
    throw new Error(`${path} is not UTF-8 text, and editing would damage it.`, { cause: error });
  }
}
