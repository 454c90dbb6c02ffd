import { randomUUID } from 'node:crypto';
import type { Socket } from 'node:net';
import { failure } from '../contracts/failure.js';
import { EXCEEDS_LIMIT, MAX_JSON_BYTES } from '../contracts/limits.js';
import { endpointKeyPath, endpointProof, socketPaths } from '../contracts/paths.js';
import { atomicFile } from '../kernel/atomic-file.js';
import { entryAt } from '../kernel/managed-path.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { Endpoint } from './endpoint.js';

/** Gives the JSON text of the envelope that answers a request. */
export type RequestHandler = (request: unknown) => Promise<string>;

const NEWLINE = 10;

/**
 * Opens the door for other programs of the same user: one connection, one request in a line, one reply in a line.
 * Fails with `OwnerRunning` while another process has the data directory.
 */
export async function startLocalServer(
  directory: string,
  handler: RequestHandler,
  idleMs = 5_000,
): Promise<LocalServer> {
  const server = new LocalServer(directory, handler, idleMs);
  await server.open();
  return server;
}

export class LocalServer {
  #endpoint: Endpoint | undefined;
  readonly #callers = new Set<Socket>();
  readonly #replies = new Set<Promise<void>>();

  constructor(
    private readonly directory: string,
    private readonly handler: RequestHandler,
    /** How long a caller may be silent. The handler may take as long as it needs. */
    private readonly idleMs: number,
  ) {}

  async open(): Promise<void> {
    const { directory } = this;
    this.#endpoint = await Endpoint.open(directory, socketPaths(directory), (socket) => this.#accept(socket));
    const key = endpointKeyPath(directory);
    if (process.platform === 'win32' && !(await entryAt(key))) await atomicFile(key, randomUUID());
  }

  /** Frees the addresses at once, and the data directory when every request that came has its reply. */
  async close(): Promise<void> {
    this.#endpoint?.hide();
    await Promise.all(this.#replies);
    for (const socket of this.#callers) socket.destroy();
    await this.#endpoint?.close();
  }

  #accept(socket: Socket): void {
    this.#callers.add(socket);
    socket.on('close', () => this.#callers.delete(socket));
    socket.on('error', () => {}); // the caller is gone: nobody is left to tell
    socket.on('timeout', () => socket.destroy());
    socket.setTimeout(this.idleMs);
    readRequest(socket, (request) => {
      const reply = this.#reply(socket, request);
      this.#replies.add(reply);
      void reply.finally(() => this.#replies.delete(reply));
    });
  }

  /** Callers on Windows ask first who listens. */
  async #prove(request: { readonly prove?: unknown } | null): Promise<string | undefined> {
    if (typeof request?.prove !== 'string') return undefined;
    const file = await readRegularFile(endpointKeyPath(this.directory), 100);
    return file && JSON.stringify({ ok: true, data: endpointProof(file.bytes.toString(), request.prove) });
  }

  async #reply(socket: Socket, request: Buffer | undefined): Promise<void> {
    let text: string;
    try {
      const value = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(request).trim());
      text = (await this.#prove(value)) ?? (await this.handler(value));
    } catch {
      const detail = request ? undefined : `Request ${EXCEEDS_LIMIT}`;
      text = JSON.stringify(failure('INVALID_REQUEST', 'request', [], detail)); // or it is no UTF-8 or no JSON
    }
    // The caller hangs up. If we did, one that is still sending would lose the reply.
    socket.setTimeout(this.idleMs);
    await new Promise<void>((sent) => socket.end(`${text}\n`, () => sent()));
  }
}

/** Hands over the first line with whatever came in the same piece, or nothing when that is too long. */
function readRequest(socket: Socket, take: (request: Buffer | undefined) => void): void {
  const chunks: Buffer[] = [];
  let size = 0;
  const leave = () => socket.destroy();
  const read = (chunk: Buffer) => {
    chunks.push(chunk);
    size += chunk.length;
    const tooLong = size > MAX_JSON_BYTES + 1 || (size === MAX_JSON_BYTES + 1 && chunk.at(-1) !== NEWLINE);
    if (!tooLong && !chunk.includes(NEWLINE)) return;
    socket.off('data', read).off('end', leave).setTimeout(0);
    take(tooLong ? undefined : Buffer.concat(chunks));
  };
  socket.on('data', read).on('end', leave);
}
