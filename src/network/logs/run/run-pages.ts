import { randomUUID } from 'node:crypto';
import type {
  SyslogInspectReply,
  SyslogInspectSchema,
  SyslogReviewResponse,
  SyslogReviewSchema,
  SyslogSelectReply,
  SyslogSelectSchema,
} from '../../../contracts/network/syslog-analysis.js';
import { jsonBytes } from '../../../contracts/request.js';
import { refused } from '../../refusal.js';
import type { Reviews } from '../history/reviews.js';
import type { Run, RunKeeper } from './run-keeper.js';

const PACKETS = 3;
const MAX_REVIEW_BYTES = 6_400;

/** Shows the kept run, in pages that an agent can read. */
export class RunPages {
  constructor(
    private readonly runs: RunKeeper,
    private readonly reviews: Reviews,
  ) {}

  async inspect(workspace: string, { cursor, ...input }: SyslogInspectSchema): Promise<SyslogInspectReply> {
    const { runId, ...view } = input;
    const run = await this.openRun(workspace, runId);
    const key = JSON.stringify(input);
    const offset = this.#offsetOf(cursor, key, 'Invalid cursor for this run/filter.');
    const { total, items } = await run.ask('inspect', [view, offset]);
    return { runId, total, items, ...this.#end(key, offset + items.length, total) };
  }

  async review(workspace: string, { runId, cursor }: SyslogReviewSchema): Promise<SyslogReviewResponse> {
    const run = await this.openRun(workspace, runId);
    const key = JSON.stringify({ review: runId });
    const offset = this.#offsetOf(cursor, key, 'Invalid review cursor.');
    const { packets, ...part } = await run.ask('review', [offset, PACKETS]);
    const { libraryVersion, total, observations } = part;
    const priors = await this.reviews.call('priorDecisions', [
      run.workspace,
      packets.map(({ candidateId, packet: { basis } }) => ({ candidateId, libraryVersion, basis })),
    ]);
    const items: SyslogReviewResponse['items'] = [];
    for (const [index, { packet }] of packets.entries()) {
      const prior = priors[index];
      const priorDecision = prior
        ? { patternDecision: prior.patternDecision, reason: prior.reason, receiptId: prior.receiptId }
        : null;
      const item = { ...packet, priorDecision };
      if (jsonBytes({ items: [...items, item], observations }) > MAX_REVIEW_BYTES) break;
      items.push(item);
    }
    if (items.length === 0 && offset < total) throw refused('Review packet too large; inspect candidate details.');
    const end = this.#end(key, offset + items.length, total);
    return { runId, ...part, items, ...end, next: ['syslog.inspect', 'syslog.save'] };
  }

  async select(workspace: string, input: SyslogSelectSchema): Promise<SyslogSelectReply> {
    const run = await this.runs.get(workspace, input.runId);
    const selected = await run.ask('select', [input]);
    return { ...selected, suggestedPath: `syslog-evidence/${input.runId}-${randomUUID()}.json` };
  }

  /** The run, which has heard of all that was saved of it. */
  async openRun(workspace: string, runId: string): Promise<Run> {
    const run = await this.runs.get(workspace, runId);
    const newer = await this.reviews.call('newerJudgments', [run.workspace, runId, run.receipt]);
    if (newer) {
      await run.ask('takeJudgments', [newer.judgments]);
      run.receipt = newer.receipt;
    }
    return run;
  }

  #offsetOf(cursor: string | undefined, key: string, refusal: string): number {
    if (cursor === undefined) return 0;
    const place = this.runs.cursors.find(cursor);
    if (place?.key !== key) throw refused(refusal);
    return place.offset;
  }

  #end(key: string, offset: number, total: number) {
    const nextCursor = offset < total ? this.runs.cursors.hold({ key, offset }) : null;
    return { nextCursor, complete: nextCursor === null };
  }
}
