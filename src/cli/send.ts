import { lstatSync } from 'node:fs';
import { connect } from 'node:net';
import { type Envelope, failure } from '../contracts/failure.js';
import { EXCEEDS_LIMIT, MAX_JSON_BYTES, TOO_DEEP } from '../contracts/limits.js';
import { patience } from './operations.facts.js';
import type { Request } from './request.js';

const PATIENCE_MS = 5_000;
const longer = new Map(patience);

const MAX_REPLY_BYTES = MAX_JSON_BYTES + 1; // with its newline

/** The path at which an application of this account listens, when it does. A killed one has left its socket behind. */
export async function livingSocket([path = '', ...others]: readonly string[]): Promise<string> {
  if (others.length === 0 || (isOwnSocket(path) && (await isServed(path)))) return path;
  return livingSocket(others);
}

const isServed = (path: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(path, () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });

/** Asks the application that listens at `path`. Whatever goes wrong is told by the envelope. */
export async function send(path: string, request: Request): Promise<Envelope> {
  const { operation } = request;
  const text = jsonOf(request);
  if (text === undefined) return failure('INVALID_REQUEST', operation, ['input'], TOO_DEEP);
  if (Buffer.byteLength(text) > MAX_JSON_BYTES) {
    return failure('INVALID_REQUEST', operation, [], `Request ${EXCEEDS_LIMIT}`);
  }
  // Without a listener, or when the connection breaks, there is no reply.
  const reply = await exchange(path, `${text}\n`, longer.get(operation) ?? PATIENCE_MS).catch(() => undefined);
  if (!reply) return failure('APP_UNAVAILABLE', operation);
  return envelopeIn(reply) ?? failure('INTERNAL_ERROR', operation);
}

function jsonOf(request: Request): string | undefined {
  try {
    return JSON.stringify(request);
  } catch {
    return undefined; // what can be read can still be nested too deeply to be written
  }
}

/** Gives what came back once it holds a line end or is too long to be a reply. */
async function exchange(path: string, line: string, patience: number): Promise<Buffer | undefined> {
  if (!isOwnSocket(path)) return undefined;
  const socket = connect(path);
  socket.setTimeout(patience, () => socket.destroy());
  socket.write(line);
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of socket as AsyncIterable<Buffer>) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > MAX_REPLY_BYTES || chunk.includes('\n')) return Buffer.concat(chunks);
  }
  return undefined;
}

/** The socket lies in a folder that is open to every account: whoever else listens there must not get the user's keys. */
function isOwnSocket(path: string): boolean {
  if (process.platform === 'win32') return true; // a pipe has no entry to look at
  const entry = lstatSync(path, { throwIfNoEntry: false });
  return entry?.isSocket() === true && entry.uid === process.getuid?.();
}

function envelopeIn(reply: Buffer): Envelope | undefined {
  if (reply.length > MAX_REPLY_BYTES) return undefined;
  try {
    const value = JSON.parse(reply.toString());
    const valid = value?.ok === true ? 'data' in value : value?.ok === false && Boolean(value.error);
    return valid ? value : undefined;
  } catch {
    return undefined; // not JSON
  }
}
