import type { SyslogSaveResponse, SyslogSaveSchema } from '../../contracts/network/syslog-save.js';
import { sha256 } from '../../kernel/json.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import { refused } from '../refusal.js';
import { beginEvidence, endEvidence, evidencePath, unfinishedSave, writeEvidence } from './evidence-folder.js';
import type { Reviews } from './history/reviews.js';
import { type Knowledge, tellOntology } from './knowledge/tell-ontology.js';
import type { RunPages } from './run/run-pages.js';
import type { Attribution } from './saving/document.js';

export interface SaveCall {
  /** Equal for the same save and for no other. */
  readonly saveKey: string;
  readonly attribution: Attribution;
  /** Part of what was asked for, though nothing is written there. */
  readonly outputRoot: string;
}

/** Keeps what was judged, one save after the other. Once there is a receipt, a repetition only reads it. */
export class SyslogSaves {
  readonly #queue = new SerialQueue();
  #waiting = 0;

  constructor(
    private readonly pages: RunPages,
    private readonly reviews: Reviews,
    private readonly ontology: Knowledge,
  ) {}

  isBusy(): boolean {
    return this.#waiting > 0;
  }

  async save(
    workspace: string,
    input: SyslogSaveSchema,
    call: SaveCall,
    signal?: AbortSignal,
  ): Promise<SyslogSaveResponse> {
    this.#waiting++;
    try {
      return await this.#queue.run(() => this.#publish(workspace, input, call, signal));
    } finally {
      this.#waiting--;
    }
  }

  async settled(): Promise<void> {
    await this.#queue.settled();
  }

  async #publish(
    workspace: string,
    input: SyslogSaveSchema,
    { saveKey, attribution, outputRoot }: SaveCall,
    signal: AbortSignal | undefined,
  ): Promise<SyslogSaveResponse> {
    const { groups, ...withoutGroups } = input;
    const asked = [groups.length > 0 ? input : withoutGroups, attribution, outputRoot];
    const fingerprint = sha256(JSON.stringify(asked));
    const receipt = await this.reviews.call('receipt', [workspace, saveKey]);
    if (receipt && receipt.fingerprint !== fingerprint) throw refused('Save key already used with different content.');
    if (receipt) return receipt.result;

    await this.#clearUp(workspace); // what a power cut has left
    const run = await this.pages.openRun(workspace, input.runId);
    const { collection } = run;
    const path = evidencePath(saveKey);
    const request = { input, path, attribution, collection };
    const { files, document, history, response, notable } = await run.ask('prepareSave', [request]);
    if (signal?.aborted) throw refused('Save cancelled.');
    await beginEvidence(workspace, saveKey);
    try {
      const digest = await writeEvidence(workspace, files, signal);
      const result: SyslogSaveResponse = { path, sha256: digest, ...response };
      await this.reviews.call('save', [workspace, { saveKey, fingerprint, result, document, history }]);
      if (collection && result.status === 'complete' && result.retainedEvents > 0) {
        await tellOntology(this.ontology, collection.sourceRootId, notable).catch((error) => {
          console.error('The ontology did not hear of a log review:', error); // which is saved all the same
        });
      }
      return result;
    } finally {
      await this.#clearUp(workspace);
    }
  }

  /** Ends the save that has begun to write: with a receipt, it replaces earlier drafts, and without one, nothing stays of it. */
  async #clearUp(workspace: string): Promise<void> {
    try {
      const saveKey = await unfinishedSave(workspace);
      if (saveKey === undefined) return;
      await endEvidence(workspace, await this.reviews.call('needlessEvidence', [workspace, saveKey]));
    } catch (error) {
      console.error('Evidence that nobody needs is still there:', error); // until the next save
    }
  }
}
