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

const charsetOfPage = /<meta\b[^>]*?charset=["']?([\w-]+)/i;

/** What people read of one text in a message. */
export async function readText(part: TextPart, bytes: Buffer): Promise<string> {
  // Mailing lists write their footers as they are behind letters that are encoded.
  const footer = /^base64$/i.test(part.encoding ?? '') ? bytes.indexOf('\n_____') : -1;
  if (footer < 0) return readEncoded(part, bytes);
  return (await readEncoded(part, bytes.subarray(0, footer))) + bytes.toString('utf8', footer);
}

async function readEncoded({ type, encoding, parameters = {} }: TextPart, bytes: Buffer): Promise<string> {
  const isPage = /html$/i.test(type);
  const read = async (charset: string) => {
    const headers = headersOf(isPage ? 'html' : 'plain', { encoding, parameters: { ...parameters, charset } });
    const { text = '', html } = await parse(Buffer.concat([headers, bytes]));
    return html || text;
  };
  const { charset = '' } = parameters;
  let text = await read(charset);
  const named = isPage && /^(?:us-ascii)?$/i.test(charset) && charsetOfPage.exec(text)?.[1]; // servers say ASCII for none
  if (named) text = await read(named);
  const isMisread = text.includes('\ufffd') && !/[^\0-\x7f\ufffd]/.test(text); // not one letter came through
  const written = isMisread ? await read(OLD) : text;
  return isPage ? textOfHtml(written) : written;
}

function headersOf(kind: string, { encoding = '7bit', parameters = {} }: Omit<TextPart, 'type'>): Buffer {
  const { charset, format, delsp } = parameters;
  const named = Object.entries({ charset, format, delsp })
    .map(([name, value]) => (value ? `; ${name}="${plain(value)}"` : ''))
    .join('');
  return Buffer.from(`Content-Type: text/${kind}${named}\r\nContent-Transfer-Encoding: ${plain(encoding)}\r\n\r\n`);
}

/** What the server names goes into a header. */
const plain = (text: string): string => text.replace(/[^\w./+:-]/g, '');
