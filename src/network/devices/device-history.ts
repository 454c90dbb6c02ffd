import { join } from 'node:path';
import { programFile } from '../../kernel/program-file.js';
import { LastingThread } from '../../kernel/threads/lasting-thread.js';
import { ThreadError } from '../../kernel/threads/thread.js';
import { processOf } from '../../kernel/threads/work-process.js';
import { CollectionError } from '../collecting/collection-error.js';
import { refused } from '../refusal.js';
import type { work } from './device-history.thread.js';

type Work = typeof work;
type Question = 'query' | 'compare';
/** The arguments behind the path of the file. */
type Asked<Name extends keyof Work> = Parameters<Work[Name]> extends [string, ...infer More] ? More : never;
type Answer<Name extends keyof Work> = Promise<Awaited<ReturnType<Work[Name]>>>;

const program = programFile('device-history.thread.js', import.meta.url);
const LIMITS = { timeoutMs: 60_000, memoryMb: 4_096 };
/** The limit of work that may take long; a collection ends sooner. */
const inOwnProcess = processOf<Work>(program, { timeoutMs: 10 * 60_000 });
/** The limit of a question, with the start of its process. */
const inTime = processOf<Work>(program, { timeoutMs: 20_000 });

const fileOf = (workspace: string): string => join(workspace, '.ruravo-history', 'history.sqlite');

/** The saved inventories of each workspace, in one file there. What may take long is asked beside the thread of the rest. */
export class DeviceHistory {
  readonly #thread = new LastingThread<Work>(program, LIMITS);
  readonly #recovered = new Map<string, Promise<void>>();

  async ask<Name extends Exclude<keyof Work, Question | 'save' | 'recover'>>(
    workspace: string,
    name: Name,
    ...asked: Asked<Name>
  ): Answer<Name> {
    await this.#recover(workspace);
    return this.#thread.call(name, [fileOf(workspace), ...asked] as unknown as Parameters<Work[Name]>);
  }

  async question<Name extends Question>(
    workspace: string,
    name: Name,
    input: Asked<Name>[0],
    signal: AbortSignal,
  ): Answer<Name> {
    try {
      return await inTime(name, [fileOf(workspace), input] as Parameters<Work[Name]>, { signal });
    } catch (error) {
      if (!(error instanceof ThreadError)) throw error;
      if (error.code === 'time-limit') throw refused('History query timed out; narrow its scope.');
      throw refused(error.code === 'aborted' ? 'History query cancelled.' : 'History query process stopped.');
    }
  }

  /** Checks the inventory, and publishes it whole or not at all. */
  async save(workspace: string, id: string, inventory: string, signal: AbortSignal): Promise<void> {
    try {
      await inOwnProcess('save', [fileOf(workspace), id, inventory], { signal });
    } catch (cause) {
      const hasEnded = cause instanceof ThreadError && cause.code === 'ended';
      const reason = hasEnded
        ? 'Inventory persistence process stopped.'
        : 'Inventory validation or database commit failed; no complete snapshot was published.';
      throw new CollectionError(reason, { cause });
    }
  }

  async close(): Promise<void> {
    await this.#thread.close();
  }

  /** Comes before this application's first answer from a workspace. A failure is told, and the next caller tries again. */
  async #recover(workspace: string): Promise<void> {
    const recovery = this.#recovered.get(workspace) ?? this.#thread.call('recover', [fileOf(workspace)]);
    this.#recovered.set(workspace, recovery);
    try {
      await recovery;
    } catch (error) {
      this.#recovered.delete(workspace);
      throw error;
    }
  }
}
