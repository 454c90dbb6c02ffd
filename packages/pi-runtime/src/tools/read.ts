import type { Tool } from '../types.js';
import { builtinTool, textResult } from './builtin.js';
import { binaryKind, textPiecesOf } from './content.js';
import { type FileOperations, fileOperations } from './files.js';
import { imageType } from './images.js';
import { MAX_LINES } from './limits.js';
import { explainMissing, resolvePath } from './paths.js';
import { Picture } from './picture.js';
import { TextWindow } from './text-window.js';

export type ReadOperations = Pick<FileOperations, 'access' | 'readFile'>;

export function createReadToolDefinition(
  cwd: string,
  { operations = fileOperations }: { operations?: ReadOperations } = {},
): Tool {
  return builtinTool({
    name: 'read',
    label: 'Read file',
    description: `Read a text file, or look at a picture (PNG, JPEG, GIF, WebP). One call shows up to ${MAX_LINES} lines or 50 KB of text; a notice at the end says when there is more and with which offset to read on. For a folder use ls.`,
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string', description: 'The file, absolute or relative to the working folder.' },
        offset: { type: 'integer', minimum: 1, description: 'Number of the first line to show. Default: 1.' },
        limit: { type: 'integer', minimum: 1, description: `How many lines to show. Default: ${MAX_LINES}.` },
      },
      required: ['path'],
      additionalProperties: false,
    },
    async run({ path, offset = 1, limit }, signal) {
      const file = resolvePath(cwd, path);
      await operations.access(file).catch(explainMissing(path));
      let reader: TextWindow | Picture | undefined;
      for await (const piece of textPiecesOf(await operations.readFile(file, signal), signal)) {
        reader ??= readerFor(piece);
        if (!reader.add(piece)) break;
      }
      reader ??= new TextWindow(offset);
      return reader instanceof Picture ? reader.result() : textResult(reader.result());

      function readerFor(start: Uint8Array): TextWindow | Picture {
        const image = imageType(start);
        if (image) return new Picture(image);
        const binary = binaryKind(start);
        if (binary) throw new Error(`${path} is ${binary}, not text.`);
        return new TextWindow(offset, limit);
      }
    },
  });
}
