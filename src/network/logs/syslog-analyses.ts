import { realpath } from 'node:fs/promises';
import type { VopraAdapter } from '../../connections/service.js';
import type {
  analysisResponse,
  SyslogAnalysisReply,
  SyslogReclassifySchema,
} from '../../contracts/network/syslog-analysis.js';
import type { SyslogCollectionSchema, SyslogCollectSchema } from '../../contracts/network/syslog-collection.js';
import type { SyslogReuseReply } from '../../contracts/network/syslog-save.js';
import { refused } from '../refusal.js';
import type { LogInput } from './analysis/analyse.js';
import { catalogVersion } from './catalogue/workspace-rule.js';
import { collectSyslog } from './collect-syslog.js';
import type { CollectionReuse } from './history/receipts.js';
import type { Reviews } from './history/reviews.js';
import type { Run, RunKeeper } from './run/run-keeper.js';
import type { WorkspaceCatalogue } from './workspace-catalogue.js';
import { readWorkspaceLog, type WorkspaceLog } from './workspace-log.js';

type Collected = SyslogAnalysisReply & { readonly collection: SyslogCollectionSchema };

/** Makes the runs that people and agents review. Each method expects to be the only one at work. */
export class SyslogAnalyses {
  constructor(
    private readonly runs: RunKeeper,
    private readonly reviews: Reviews,
    private readonly catalogue: WorkspaceCatalogue,
  ) {}

  async analyze(workspace: string, log: WorkspaceLog, signal: AbortSignal): Promise<SyslogAnalysisReply> {
    const root = await realpath(workspace);
    const bytes = await readWorkspaceLog(root, log);
    return replyOf(await this.#analyse(root, { form: 'lines', bytes }, undefined, signal));
  }

  /** What a completed review covers already is only noted: the kept run stays. */
  async collect(
    workspace: string,
    input: SyslogCollectSchema,
    vopra: VopraAdapter,
    signal: AbortSignal,
  ): Promise<Collected | SyslogReuseReply> {
    const root = await realpath(workspace);
    const { text, collection } = await collectSyslog(vopra, input, signal);
    const version = catalogVersion(await this.catalogue.activeRules(root));
    if (signal.aborted) throw refused('Collection cancelled.');
    const reuse = await this.reviews.call('recordCollectionReuse', [root, collection, version]);
    if (reuse) return reuseReply(collection, reuse);

    const { sourceId } = collection;
    const run = await this.#analyse(root, { form: 'records', bytes: Buffer.from(text), sourceId }, collection, signal);
    return { ...replyOf(run), collection };
  }

  /** Tries the rules that are active now on what was analysed before. */
  async reclassify(
    workspace: string,
    { runId, expectedVersion }: SyslogReclassifySchema,
    signal: AbortSignal,
  ): Promise<analysisResponse> {
    const before = await this.runs.get(workspace, runId);
    const active = await this.catalogue.activeRules(before.workspace);
    if (catalogVersion(active) !== expectedVersion) throw refused('Catalog changed; inspect its current version');
    const { id, summary } = await this.#analyse(before.workspace, before.input, before.collection, signal);
    const { inputEvents, unresolvedEvents } = summary.counts.scriptMetrics;
    return { runId: id, previousRunId: runId, libraryVersion: expectedVersion, inputEvents, unresolvedEvents };
  }

  async #analyse(
    workspace: string,
    input: LogInput,
    collection: SyslogCollectionSchema | undefined,
    signal: AbortSignal,
  ): Promise<Run> {
    const active = await this.catalogue.activeRules(workspace);
    return this.runs.analyse({ workspace, input, collection, active }, signal);
  }
}

const replyOf = ({ id, collection, summary }: Run): SyslogAnalysisReply => ({
  runId: id,
  ...(collection && { collection }),
  summary: summary.counts,
  retention:
    'Temporary memory only, 30 minutes or until next analysis/workspace change/exit. No raw-log archive written.',
  next: ['syslog.review', 'syslog.inspect', 'syslog.save'],
});

const reuseReply = (
  collection: SyslogCollectionSchema,
  { canonicalSourceId, saved }: CollectionReuse,
): SyslogReuseReply => ({
  status: 'reused',
  collection,
  canonicalSourceId,
  saved,
  retention:
    'Completed saved evidence reused; this acquisition is recorded separately. No new analysis run or duplicate raw archive.',
  // Earlier versions published evidence in the output folder.
  next: ['syslog.history.query', saved.path.startsWith('.ruravo-syslog/') ? 'syslog.evidence.read' : 'output.read'],
});
