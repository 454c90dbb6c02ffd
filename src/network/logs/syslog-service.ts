import { realpath } from 'node:fs/promises';
import type { VopraAdapter } from '../../connections/service.js';
import type { SyslogReclassifySchema } from '../../contracts/network/syslog-analysis.js';
import type { SyslogCollectSchema } from '../../contracts/network/syslog-collection.js';
import type {
  SyslogHistoryQuerySchema,
  SyslogHistoryReadSchema,
  WindowQuery,
} from '../../contracts/network/syslog-history.js';
import type { CatalogInput } from '../../contracts/network/syslog-rules.js';
import type { SyslogSaveSchema } from '../../contracts/network/syslog-save.js';
import { eitherSignal, withinTime } from '../../kernel/deadline.js';
import { refused } from '../refusal.js';
import { openReviews } from './history/reviews.js';
import type { Knowledge } from './knowledge/tell-ontology.js';
import { RunKeeper } from './run/run-keeper.js';
import { RunPages } from './run/run-pages.js';
import { SyslogAnalyses } from './syslog-analyses.js';
import { type SaveCall, SyslogSaves } from './syslog-saves.js';
import { WorkspaceCatalogue } from './workspace-catalogue.js';
import type { WorkspaceLog } from './workspace-log.js';

const COLLECTION_MS = 120_000;

/** Reads logs by rules, lets people and agents judge what matters in them, and keeps that. No model is asked. */
export class SyslogService {
  readonly #reviews = openReviews();
  readonly #runs = new RunKeeper();
  readonly #catalogue = new WorkspaceCatalogue(this.#reviews);
  readonly #analyses = new SyslogAnalyses(this.#runs, this.#reviews, this.#catalogue);
  readonly #saves: SyslogSaves;
  /** Shows the kept run, whatever else is going on. */
  readonly pages = new RunPages(this.#runs, this.#reviews);
  /** Stops what has the service for itself at the moment. */
  #working: AbortController | undefined;

  constructor(ontology: Knowledge) {
    this.#saves = new SyslogSaves(this.pages, this.#reviews, ontology);
  }

  isBusy(): boolean {
    return this.#working !== undefined || this.#saves.isBusy();
  }

  collect = (workspace: string, input: SyslogCollectSchema, vopra: VopraAdapter, signal?: AbortSignal) =>
    this.#alone('Analysis already active; wait or cancel it.', signal, (signal) =>
      withinTime({ signal, timeoutMs: COLLECTION_MS }, (signal) =>
        this.#analyses.collect(workspace, input, vopra, signal),
      ),
    );

  analyze = (workspace: string, log: WorkspaceLog, signal?: AbortSignal) =>
    this.#alone('Analysis already active; wait or cancel the execution.', signal, (signal) =>
      this.#analyses.analyze(workspace, log, signal),
    );

  reclassify = (workspace: string, input: SyslogReclassifySchema, signal?: AbortSignal) =>
    this.#alone('Wait for current analysis/save', signal, (signal) =>
      this.#analyses.reclassify(workspace, input, signal),
    );

  catalog = (workspace: string, input: CatalogInput) =>
    this.#alone('Wait for the current analysis/save to finish', undefined, async () => {
      const run = input.action === 'validate' ? await this.#runs.get(workspace, input.runId) : undefined;
      return this.#catalogue.act(await realpath(workspace), input, run);
    });

  /** Waits for its turn, and for nothing else: the run that is kept then is the one that is saved. */
  save = async (workspace: string, input: SyslogSaveSchema, call: SaveCall, signal?: AbortSignal) =>
    this.#saves.save(await realpath(workspace), input, call, signal);

  historyQuery = async (workspace: string, input: SyslogHistoryQuerySchema) =>
    this.#reviews.call('query', [await realpath(workspace), input]);

  historyRead = async (workspace: string, input: SyslogHistoryReadSchema) =>
    this.#reviews.call('read', [await realpath(workspace), input]);

  historySummary = async (workspace: string, input: WindowQuery) =>
    this.#reviews.call('summary', [await realpath(workspace), input]);

  /** Forgets the kept run. Its workspace may be another one from now on. */
  clear(): void {
    this.#runs.clear();
  }

  /** What is being saved gets saved. */
  async close(): Promise<void> {
    this.#working?.abort();
    await this.#saves.settled();
    this.clear();
    await this.#reviews.close();
  }

  async #alone<Result>(
    busy: string,
    signal: AbortSignal | undefined,
    task: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    if (this.isBusy()) throw refused(busy);
    const working = new AbortController();
    this.#working = working;
    try {
      return await task(eitherSignal(working.signal, signal));
    } finally {
      this.#working = undefined;
    }
  }
}
