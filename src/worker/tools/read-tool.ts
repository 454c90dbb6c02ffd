import { createReadToolDefinition, type FileContent, type ReadOperations, type Tool } from '@ulmira/pi-runtime';
import { isDocument, readDocument } from '../../formats/documents/read-document.js';

const MAX_DOCUMENT_BYTES = 64 * 2 ** 20;

/** The runtime's tool, which knows texts and pictures, for documents of Office and PDFs too: of these it gives the text. */
export function createReadTool(folder: string, { access, readFile }: ReadOperations): Tool {
  const tool = createReadToolDefinition(folder, {
    operations: {
      access,
      async readFile(path, signal) {
        const content = await readFile(path, signal);
        if (!isDocument(path)) return content;
        const bytes = await wholeOf(content);
        const text = await readDocument(bytes, signal);
        return text === undefined ? bytes : Buffer.from(text);
      },
    },
  });
  const description = `${tool.description} Of Word, Excel, PowerPoint and PDF files it gives the text.`;
  return { ...tool, description };
}

async function wholeOf(content: FileContent): Promise<Uint8Array> {
  if (content instanceof Uint8Array) return content;
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of content) {
    pieces.push(piece);
    size += piece.length;
    if (size > MAX_DOCUMENT_BYTES) throw new Error('Documents above 64 MiB cannot be read.');
  }
  return Buffer.concat(pieces);
}
