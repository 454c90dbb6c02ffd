import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import type { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { Refusal } from '../../../contracts/operation.js';
import { Held } from '../../../kernel/held.js';
import { programFile } from '../../../kernel/program-file.js';
import { LastingThread } from '../../../kernel/threads/lasting-thread.js';
import { ThreadError } from '../../../kernel/threads/thread.js';
import { refused } from '../../refusal.js';
import type { LogInput } from '../analysis/analyse.js';
import { analysisFailed, expired } from '../refusals.js';
import type { work } from './run.thread.js';
import type { RunSummary } from './summary.js';

type RunThread = LastingThread<typeof work>;

/** An analysis that can be asked about. */
export interface Run {
  readonly id: string;
  /** The real path of the workspace that it belongs to. */
  readonly workspace: string;
  /** Asks the thread that holds the run, which ends with that thread. */
  readonly ask: RunThread['call'];
  readonly close: () => Promise<void>;
  /** What was analysed, so that it can be again under other rules. */
  readonly input: LogInput;
  readonly collection: SyslogCollectionSchema | undefined;
  readonly summary: RunSummary;
  readonly at: number;
  /** The newest receipt whose judgments the thread knows. */
  receipt?: number;
}

/** Where a page of the kept run begins, and for which request. */
interface Place {
  readonly key: string;
  readonly offset: number;
}

const KEPT_MS = 30 * 60_000;
const ANALYSIS_MS = 60_000;
const MEMORY_MB = 1_024;
const CURSORS = 256;

export type AnalysisRequest = Pick<Run, 'workspace' | 'input' | 'collection'> & {
  readonly active: readonly CatalogRuleSchema[];
};

/** Keeps the latest analysis in memory, for half an hour. There is one for the whole application. */
export class RunKeeper {
  readonly cursors = new Held<Place>({ count: CURSORS });
  #run: Run | undefined;
  #expiry: NodeJS.Timeout | undefined;

  /** Takes the place of the run before only once it has succeeded. */
  async analyse({ active, ...request }: AnalysisRequest, signal: AbortSignal): Promise<Run> {
    if (signal.aborted) throw refused('Analysis cancelled.');
    const program = programFile('run.thread.js', import.meta.url);
    const thread: RunThread = new LastingThread(program, { timeoutMs: ANALYSIS_MS, memoryMb: MEMORY_MB });
    const ask: RunThread['call'] = (name, args) =>
      thread.call(name, args).catch((error) => {
        throw error instanceof ThreadError ? expired() : error;
      });
    const close = () => thread.close();
    try {
      const summary = await thread.call('analyse', [request.input, active], { signal });
      if (signal.aborted) throw refused('Analysis cancelled.');
      this.clear();
      this.#run = { id: randomUUID(), ...request, ask, close, summary, at: Date.now() };
      this.#expiry = setTimeout(() => this.clear(), KEPT_MS).unref();
      return this.#run;
    } catch (error) {
      await close();
      throw error instanceof Refusal ? error : analysisFailed();
    }
  }

  async get(workspace: string, runId: string): Promise<Run> {
    const run = this.#run;
    const isThere =
      run?.id === runId && Date.now() - run.at <= KEPT_MS && run.workspace === (await realpath(workspace));
    if (!isThere) throw expired();
    return run;
  }

  clear(): void {
    clearTimeout(this.#expiry);
    void this.#run?.close();
    this.#run = undefined;
    this.cursors.forget();
  }
}
