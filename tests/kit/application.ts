import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { onTestFinished } from 'vitest';
import { send } from '../../src/cli/send.js';
import type { OperationId } from '../../src/contracts/catalogue.js';
import type { Envelope, FailureRecord } from '../../src/contracts/failure.js';
import type { DataOf, InputOf, OfferedId } from '../../src/contracts/families.js';
import { socketPath } from '../../src/contracts/paths.js';

export const program = (name: string): string => resolve(import.meta.dirname, '../../bin', name);

let built: Promise<unknown> | undefined;

/** The programs must be those of the sources at hand. A run of all tests has seen to it already. */
export const buildOnce = () => {
  built ??= process.env.ULMIRA_PREPARED
    ? Promise.resolve()
    : promisify(execFile)(process.execPath, [resolve(import.meta.dirname, '../../scripts/prepare.mjs')]);
  return built;
};

/**
 * Starts a real application with an empty data folder, and removes both when the test ends:
 *
 *     const application = await startApplication();
 *     const settings = await application.ask('settings.get');
 */
export async function startApplication(environment: Record<string, string> = {}): Promise<Application> {
  const application = await Application.create(environment);
  onTestFinished(() => application.remove());
  await application.start();
  return application;
}

export class Application {
  #process: ChildProcess | undefined;
  #ended: Promise<number | null> = Promise.resolve(null);
  #removed = false;
  /** All that it has written to standard output and standard error since the last start. */
  output = '';

  constructor(
    readonly directory: string,
    private readonly environment: Record<string, string> = {},
  ) {}

  /** Outside a test, as in `beforeAll`: start and remove it yourself. */
  static async create(environment: Record<string, string> = {}): Promise<Application> {
    return new Application(await realpath(await mkdtemp(join(tmpdir(), 'ulmira-'))), environment);
  }

  get socket(): string {
    return socketPath(this.directory);
  }

  /** What every program of this application needs to find it. No windows, nothing of the user's own environment. */
  get variables(): Record<string, string> {
    const { PATH = '', TMPDIR = tmpdir() } = process.env;
    const home = { HOME: this.directory, RURAVO_DATA_DIR: this.directory };
    const away = { RURAVO_PRICE_URL: 'http://127.0.0.1:9' }; // nothing of the web: nobody listens there
    return { PATH, TMPDIR, ...home, ...away, RURAVO_DESKTOP: 'off', ...this.environment };
  }

  /** Resolves when it answers requests, and fails with what it wrote when it ends instead. */
  async start(): Promise<void> {
    if (this.#removed) throw new Error('The test that owned this application has ended.');
    await buildOnce();
    const started = spawn(program('ulmira'), { env: this.variables, stdio: ['ignore', 'pipe', 'pipe'] });
    this.#process = started;
    this.#ended = once(started, 'close').then(([code]) => code);
    this.output = '';
    await new Promise<void>((running, reject) => {
      for (const stream of [started.stdout, started.stderr]) {
        stream.setEncoding('utf8').on('data', (text) => {
          this.output += text;
          if (this.output.includes(' is running with ')) running();
        });
      }
      void this.#ended.then((code) => reject(new Error(`The application ended with ${code}: ${this.output}`)));
    });
  }

  /** The data of the reply. A failure fails the test. */
  async ask<Id extends OfferedId>(operation: Id, input?: InputOf<Id>, idempotencyKey?: string): Promise<DataOf<Id>> {
    const envelope = await this.invoke(operation, input, idempotencyKey);
    if (!envelope.ok) throw new Error(`${envelope.error.code}: ${envelope.error.message}`);
    return envelope.data as DataOf<Id>;
  }

  /** The failure record of the reply. A success fails the test. */
  async refusal(operation: OperationId, input?: unknown, idempotencyKey?: string): Promise<FailureRecord> {
    const envelope = await this.invoke(operation, input, idempotencyKey);
    if (envelope.ok)
      throw new Error(`${operation} was expected to fail, but answered ${JSON.stringify(envelope.data)}`);
    return envelope.error;
  }

  invoke(operation: OperationId, input?: unknown, idempotencyKey?: string): Promise<Envelope> {
    return send(this.socket, { operation, input: input as Record<string, unknown>, idempotencyKey });
  }

  /** The exit code of the application, when it has ended by itself. */
  get ended(): Promise<number | null> {
    return this.#ended;
  }

  get pid(): number | undefined {
    return this.#process?.pid;
  }

  signal(signal: NodeJS.Signals): void {
    this.#process?.kill(signal);
  }

  /** Ends it as the user would, and gives its exit code. */
  stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<number | null> {
    this.signal(signal);
    return this.#ended;
  }

  /** Ends it without a warning. */
  async kill(): Promise<void> {
    await this.stop('SIGKILL');
  }

  async remove(): Promise<void> {
    this.#removed = true;
    await this.kill();
    await rm(this.socket, { force: true });
    await rm(this.directory, { recursive: true, force: true, maxRetries: 10 }); // its browser may still be writing
  }
}
