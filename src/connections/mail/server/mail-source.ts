import { isUtf8 } from 'node:buffer';
import { textOfHtml } from '../../../formats/html-text.js';

const conversions = { skipHtmlToText: true, skipTextToHtml: true, keepCidLinks: true, checksumAlgo: false } as const;

const parse = async (source: Buffer) => (await import('mailparser')).simpleParser(source, conversions);

/** Old programs don't say in which characters they write, or name others. What is no UTF-8 is in these then. */
const OLD = 'windows-1252';

/** What headers say, as they came from the server. */
export const readHeaders = (headers: Buffer = Buffer.alloc(0)) =>
  parse(isUtf8(headers) ? headers : Buffer.from(new TextDecoder(OLD).decode(headers)));

export interface TextPart {
  readonly type: string;
  readonly encoding?: string | undefined;
  readonly parameters?: Readonly<Record<string, string>> | undefined;
}

/** What people read of one text in a message. */
export async function readText(part: TextPart, bytes: Buffer): Promise<string> {
  const read = async (charset: string) => {
    const { text = '', html } = await parse(Buffer.concat([headersOf(part, charset), bytes]));
    return html || text;
  };
  const text = await read(part.parameters?.charset ?? '');
  const isMisread = text.includes('\ufffd') && !/[^\0-\x7f\ufffd]/.test(text); // not one letter came through
  const written = isMisread ? await read(OLD) : text;
  return /html$/i.test(part.type) ? textOfHtml(written) : written;
}

function headersOf(
  { type, encoding = '7bit', parameters: { format = '', delsp = '' } = {} }: TextPart,
  charset: string,
) {
  const parameters = Object.entries({ charset, format, delsp }).filter(([, value]) => value);
  const named = parameters.map(([name, value]) => `; ${name}="${plain(value)}"`).join('');
  return Buffer.from(`Content-Type: ${plain(type)}${named}\r\nContent-Transfer-Encoding: ${plain(encoding)}\r\n\r\n`);
}

/** What the server names goes into a header. */
const plain = (text: string): string => text.replace(/[^\w./+:-]/g, '');
