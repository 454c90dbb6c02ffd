import { createReadStream } from 'node:fs';
import { EXCEEDS_LIMIT, MAX_JSON_BYTES } from '../contracts/limits.js';
import { ArgumentError } from './options.js';

export function readStandardInput(): Promise<string> {
  if (process.stdin.isTTY) throw new ArgumentError('Provide piped input; interactive input is not supported.');
  return readBounded(process.stdin);
}

export const readInputFile = (path: string): Promise<string> => readBounded(createReadStream(path));

async function readBounded(source: AsyncIterable<Buffer>): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of source) {
    size += chunk.length;
    if (size > MAX_JSON_BYTES) throw new ArgumentError(`Input ${EXCEEDS_LIMIT}`);
    chunks.push(chunk);
  }
  // Bytes that are no UTF-8 would otherwise arrive as other characters than were typed, in a password too.
  return new TextDecoder('utf-8', { fatal: true }).decode(Buffer.concat(chunks));
}

export function parseObject(text: string): Record<string, unknown> {
  const value: unknown = JSON.parse(text);
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new ArgumentError('Input must be a JSON object.');
  }
  return value as Record<string, unknown>;
}
