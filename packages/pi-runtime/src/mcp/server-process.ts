import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { killGroup, spawnTied, type TiedProcess } from '../tools/spawn-tied.js';

/** What a server may say between two messages of ours. */
const MAX_BYTES = 16 * 1024 * 1024;
const MAX_COMPLAINT = 1000;
/** How long a server may take to clean up. */
const GRACE_MS = 1000;

export interface ServerProgram {
  readonly command: string;
  readonly args: readonly string[];
  readonly env: NodeJS.ProcessEnv;
  readonly cwd: string;
}

/** Speaks with a server over its input and output. It ends with us, whatever ends us. */
export class ServerProcess implements Transport {
  onmessage: Transport['onmessage'];
  onclose: Transport['onclose'];
  onerror: Transport['onerror'];
  /** The end of what it has written for people. */
  complaint = '';
  private child: TiedProcess | undefined;
  private closed: Promise<void> | undefined;
  private heard = 0;
  private line: Buffer[] = [];

  constructor(private readonly program: ServerProgram) {}

  async start(): Promise<void> {
    const { command, args, env, cwd } = this.program;
    const child = spawnTied(command, args, { cwd, env, input: 'pipe' });
    this.child = child;
    child.stdout.on('data', (piece: Buffer) => this.hear(piece));
    child.stderr.on('data', (piece: Buffer) => {
      this.complaint = (this.complaint + piece).slice(-MAX_COMPLAINT);
    });
    child.stdin?.on('error', () => {}); // its end is told by "close"
    child.once('error', (error) => {
      this.complaint = error.message;
    });
    this.closed = new Promise((resolve) => child.once('close', () => resolve()));
    void this.closed.then(() => this.onclose?.());
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.heard = 0;
    this.child?.stdin?.write(serializeMessage(message));
  }

  async close(): Promise<void> {
    const { child } = this;
    if (!child) return;
    child.stdin?.end();
    const timer = setTimeout(() => killGroup(child, 'SIGKILL'), GRACE_MS);
    await this.closed;
    clearTimeout(timer);
  }

  private hear(piece: Buffer): void {
    this.heard += piece.length;
    if (this.heard > MAX_BYTES) {
      this.complaint = 'It wrote without end.';
      this.child?.stdout.destroy();
      if (this.child) killGroup(this.child, 'SIGKILL');
      return;
    }
    let start = 0;
    for (let end = piece.indexOf(10); end >= 0; end = piece.indexOf(10, start)) {
      const line = Buffer.concat([...this.line, piece.subarray(start, end)]).toString();
      this.line = [];
      start = end + 1;
      this.read(line);
    }
    this.line.push(piece.subarray(start));
  }

  private read(line: string): void {
    let message: JSONRPCMessage | undefined;
    try {
      message = deserializeMessage(line);
    } catch {
      // some servers greet people first
    }
    if (message) this.onmessage?.(message);
  }
}
