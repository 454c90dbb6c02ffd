import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';
import { CodedError } from '../kernel/errors.js';

/** What the shell listens to, and of each event the part that it reads. */
export interface BrowserEvents {
  'Target.attachedToTarget': {
    sessionId: string;
    targetInfo: { targetId: string; type: string; url: string; openerId?: string };
  };
  'Target.detachedFromTarget': { sessionId: string };
  'Fetch.requestPaused': {
    requestId: string;
    frameId: string;
    resourceType: string;
    request: { url: string; method: string; headers: Record<string, string> };
  };
  'Page.frameNavigated': { frame: { id: string; parentId?: string; url: string } };
  'Page.loadEventFired': object;
  'Inspector.targetCrashed': object;
  'Runtime.executionContextsCleared': object;
  'Runtime.executionContextCreated': { context: { id: number; uniqueId: string; auxData?: { frameId?: string } } };
  'Runtime.bindingCalled': { payload: string; executionContextId: number };
}

export type BrowserHandlers = { [Name in keyof BrowserEvents]?: (event: BrowserEvents[Name]) => void };

/** The browser has ended, or has closed the window to which a command was sent. */
export class BrowserGone extends CodedError<'browser-gone'> {
  constructor() {
    super('browser-gone', 'The browser has closed the window.');
  }
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  method: string;
  sessionId: string | undefined;
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

/** One target of the browser, or the browser itself. */
export class BrowserSession {
  constructor(
    private readonly connection: BrowserConnection,
    private readonly id?: string,
  ) {}

  readonly send: CDPSession['send'] = (method, params) => this.connection.send(method, params, this.id) as never;

  /** For commands that fail only when the page has gone meanwhile, which its window tells. */
  readonly post = (...command: Parameters<CDPSession['send']>): void => {
    this.send(...command).catch(() => {});
  };

  listen(handlers: BrowserHandlers): void {
    this.connection.listen(this.id, handlers);
  }
}

/**
 * The DevTools protocol over the browser's pipe: messages in JSON, each ended by a NUL. No port is open, and a browser
 * that sees its end of the pipe closed ends by itself, however the host died.
 */
export class BrowserConnection {
  readonly root = new BrowserSession(this);
  readonly #waiting = new Map<number, Waiting>();
  readonly #handlers = new Map<string | undefined, BrowserHandlers>();
  #lastId = 0;
  #parts: Buffer[] = [];
  #closed = false;

  /** The browser can no longer hear, and is about to end if it has not. */
  get closed(): boolean {
    return this.#closed;
  }

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    output.on('error', () => this.#close());
    input.on('error', () => this.#close());
    input.on('close', () => this.#close());
    input.on('data', (chunk: Buffer) => this.#read(chunk));
  }

  session(id: string): BrowserSession {
    return new BrowserSession(this, id);
  }

  listen(sessionId: string | undefined, handlers: BrowserHandlers): void {
    this.#handlers.set(sessionId, handlers);
  }

  send(method: string, params: object | undefined, sessionId: string | undefined): Promise<unknown> {
    if (this.#closed) return Promise.reject(new BrowserGone());
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, { method, sessionId, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.#parts).toString('utf8');
      this.#parts = [];
      start = end + 1;
      this.#receive(JSON.parse(text));
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start));
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      const handlers = this.#handlers.get(sessionId) as Record<string, (event: unknown) => void> | undefined;
      handlers?.[method ?? '']?.(params);
      if (method === 'Target.detachedFromTarget') this.#forget((params as { sessionId: string }).sessionId);
      return;
    }
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new CodedError('browser-refused', `${waiting.method}: ${error.message}`));
    else waiting?.resolve(result);
  }

  /** The browser does not answer what was asked of a window that is gone. */
  #forget(session: string): void {
    this.#handlers.delete(session);
    for (const [id, { sessionId, reject }] of this.#waiting) {
      if (sessionId !== session) continue;
      this.#waiting.delete(id);
      reject(new BrowserGone());
    }
  }

  #close(): void {
    this.#closed = true;
    for (const { reject } of this.#waiting.values()) reject(new BrowserGone());
    this.#waiting.clear();
  }
}
