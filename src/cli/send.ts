import { randomUUID } from 'node:crypto';
import { lstatSync, readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { type Envelope, failure } from '../contracts/failure.js';
import { EXCEEDS_LIMIT, MAX_JSON_BYTES, TOO_DEEP } from '../contracts/limits.js';
import { dataDirectory, endpointKeyPath, endpointProof } from '../contracts/paths.js';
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
export async function send(
  path: string,
  request: Request,
  system: NodeJS.Platform = process.platform,
): Promise<Envelope> {
  const { operation } = request;
  const text = jsonOf(request);
  if (text === undefined) return failure('INVALID_REQUEST', operation, ['input'], TOO_DEEP);
  if (Buffer.byteLength(text) > MAX_JSON_BYTES) {
    return failure('INVALID_REQUEST', operation, [], `Request ${EXCEEDS_LIMIT}`);
  }
  const isOwn = system === 'win32' ? await provesItself(path) : isOwnSocket(path);
  const reply = isOwn && (await exchange(path, `${text}\n`, longer.get(operation) ?? PATIENCE_MS));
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

/** Without a listener, or when the connection breaks, there is no reply. */
const exchange = (path: string, line: string, patience: number): Promise<Buffer | undefined> =>
  converse(path, line, patience).catch(() => undefined);

/** Gives what came back once it holds a line end or is too long to be a reply. */
async function converse(path: string, line: string, patience: number): Promise<Buffer | undefined> {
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
  const entry = lstatSync(path, { throwIfNoEntry: false });
  return entry?.isSocket() === true && entry.uid === process.getuid?.();
}

/** Whether the listener at a pipe proves who it is: a pipe has no entry to look at. */
async function provesItself(path: string): Promise<boolean> {
  try {
    const key = readFileSync(endpointKeyPath(dataDirectory()), 'utf8');
    const question = randomUUID();
    const reply = await exchange(path, `${JSON.stringify({ prove: question })}\n`, PATIENCE_MS);
    const envelope = reply && envelopeIn(reply);
    return key !== '' && envelope?.ok === true && envelope.data === endpointProof(key, question);
  } catch {
    return false; // no application has ever run with this data directory
  }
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
