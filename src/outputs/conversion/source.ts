import { ChatImageSchema } from '../../contracts/executions/attachments.js';
import { officeText } from '../../formats/documents/document-text.js';
import { refuseCompound } from '../../formats/documents/office-parts.js';
import { pdfText } from '../../formats/documents/pdf-text.js';
import { plainCheck } from './plain-check.js';

/** A file as the model gets it. */
export interface Source {
  /** The path of the file in the output folder. */
  readonly name: string;
  readonly text: string;
  readonly images: readonly ChatImageSchema[];
}

const MAX_TEXT = 120_000;

const imageTypes: Readonly<Record<string, ChatImageSchema['mimeType']>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
};

export async function readReportSource(name: string, bytes: Uint8Array): Promise<Source> {
  const extension = /\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
  const mimeType = Object.hasOwn(imageTypes, extension) ? imageTypes[extension] : undefined;
  if (!mimeType) return bounded({ name, text: await textOf(extension, bytes), images: [] });
  const data = Buffer.from(bytes).toString('base64');
  const image = plainCheck(ChatImageSchema, { name: name.slice(name.lastIndexOf('/') + 1), mimeType, data });
  const text = 'Describe the attached image accurately. It is also available for embedding as {{asset:0}}.';
  return bounded({ name, text, images: [image] });
}

function textOf(extension: string, bytes: Uint8Array): string | Promise<string> {
  switch (extension) {
    case 'pdf':
      return pdfText(bytes, { maxPages: 100, maxChars: MAX_TEXT });
    case 'docx':
    case 'pptx':
    case 'xlsx':
      return officeText(bytes);
    default:
      return plainText(bytes);
  }
}

const instead = 'Use text, PDF, Office or PNG/JPEG/GIF/WebP.';

function plainText(bytes: Uint8Array): string {
  refuseCompound(bytes);
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    throw new Error(`This file is not readable UTF-8 text. ${instead}`);
  }
  if (/[^\t\n\r -\uFFFF]/.test(text)) throw new Error(`This binary file cannot be read as a report. ${instead}`);
  return text;
}

function bounded(source: Source): Source {
  if (!source.text.trim() && source.images.length === 0) {
    throw new Error('No readable content was found. Scanned PDFs require OCR before conversion.');
  }
  if (source.text.length > MAX_TEXT) {
    throw new Error('This file exceeds the 120,000-character conversion limit. Split it into smaller files.');
  }
  return source;
}
