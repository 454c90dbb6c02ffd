import { randomUUID } from 'node:crypto';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import type { EvaluationPlanSchema, EvaluationStartSchema } from '../../contracts/improvement/evaluation.js';
import type {
  EvaluationHistorySchema,
  EvaluationPageSchema,
  EvaluationPlannedSchema,
  EvaluationSummary,
  ReportSchema,
} from '../../contracts/improvement/evaluations.js';
import { Refusal } from '../../contracts/operation.js';
import { compareUnits } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';
import { textIdentity, textPage } from '../../kernel/pages.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import type { SettingsStore } from '../../settings/service.js';
import type { RunAttempt } from './attempt.js';
import { EvaluationPlans, type PlanServices, type TriedAgent, trialsOf } from './evaluation-plans.js';
import { runEvaluation } from './evaluation-run.js';
import { reportDocument } from './report-document.js';
import { ReportStore } from './report-store.js';

export interface EvaluationServices extends PlanServices {
  readonly store: Pick<SettingsStore, 'get' | 'workspace'>;
  readonly runAttempt: RunAttempt;
}

interface ActiveRun {
  readonly id: string;
  readonly stop: AbortController;
  readonly ended: Promise<void>;
}

const MAX_REPORTS = 100;
const PAGE = 5;
const UNITS = 1_000;

/** Puts agents to the test, one after the other, and keeps what came of it. A report is the receipt of its start too. */
export class Evaluations {
  readonly #plans: EvaluationPlans;
  readonly #starts = new SerialQueue();
  #waiting = 0;
  #active: ActiveRun | undefined;

  constructor(private readonly services: EvaluationServices) {
    this.#plans = new EvaluationPlans(services);
  }

  plan(input: EvaluationPlanSchema): Promise<EvaluationPlannedSchema> {
    return this.#plans.plan(input);
  }

  /** Begins what the user has seen in a plan. The same request with the same key gives the run that it began. */
  async start(request: EvaluationStartSchema, key: string | undefined): Promise<EvaluationSummary> {
    if (!key) throw invalid('Supply an idempotency key for evaluation start.');
    const workspace = this.services.store.workspace();
    this.#waiting++;
    try {
      return await this.#starts.run(() => this.#start(workspace, request, key));
    } finally {
      this.#waiting--;
    }
  }

  async #start(workspace: string, request: EvaluationStartSchema, key: string): Promise<EvaluationSummary> {
    const reports = new ReportStore(workspace);
    const keyHash = sha256(key);
    const requestHash = sha256(JSON.stringify(request));
    const isLive = this.#liveness();
    const known = await reports.all();
    const earlier = known.find((report) => report.keyHash === keyHash);
    if (earlier) {
      if (earlier.requestHash === requestHash) return this.#summary(workspace, earlier, isLive);
      throw conflict('Evaluation retry identity was used for a different request.');
    }
    if (known.length >= MAX_REPORTS) {
      throw invalid('Workspace report limit (100) reached; previous evidence was preserved.');
    }
    if (this.#active) throw conflict('An evaluation is active. Inspect or cancel it first.');

    const { expectedFingerprint, providerUsageApproved: _, ...plan } = request;
    const { valid, blockers } = await this.#plans.plan(plan);
    if (!valid) throw invalid(blockers.join(' '));
    const { tried, ...captured } = await this.#plans.capture(plan);
    if (this.services.store.workspace() !== workspace || captured.fingerprint !== expectedFingerprint) {
      throw conflict('Agent, resources, profile or workspace changed; plan again.');
    }
    const report: ReportSchema = {
      version: 1,
      id: randomUUID(),
      requestHash,
      keyHash,
      plan,
      ...captured,
      applicationVersion: this.services.applicationVersion,
      status: 'running',
      createdAt: new Date().toISOString(),
      endedAt: null,
      outcomes: [],
    };
    await this.#begin(reports, report, tried);
    return this.#summary(workspace, report, () => true);
  }

  /** Begins a run, which is known as live before anybody can read of it. */
  async #begin(reports: ReportStore, report: ReportSchema, tried: TriedAgent): Promise<void> {
    const stop = new AbortController();
    const kept = reports.save(report);
    const ended = kept
      .then(() => runEvaluation(reports, report, { tried, signal: stop.signal, runAttempt: this.services.runAttempt }))
      .catch(() => {}) // who starts it is told, and what goes wrong later stands in the report
      .finally(() => {
        this.#active = undefined;
      });
    this.#active = { id: report.id, stop, ended };
    await kept;
  }

  async status(id: string): Promise<EvaluationSummary> {
    return (await this.#find(id)).summary;
  }

  /** Resolves when the attempt in progress is recorded and nothing of it is left. */
  async cancel(id: string): Promise<EvaluationSummary> {
    await this.#find(id);
    if (this.#active?.id === id) await this.#stop();
    return this.status(id);
  }

  async #stop(): Promise<void> {
    this.#active?.stop.abort();
    await this.#active?.ended;
  }

  /** The newest first. */
  async history({ agentId, offset }: { agentId: string; offset: number }): Promise<EvaluationHistorySchema> {
    const workspace = this.services.store.workspace();
    const isLive = this.#liveness();
    const own = (await new ReportStore(workspace).all())
      .filter(({ plan }) => plan.agentId === agentId)
      .sort((one, other) => compareUnits(other.createdAt, one.createdAt) || compareUnits(one.id, other.id));
    const shown = own.slice(offset, offset + PAGE);
    const end = offset + shown.length;
    const complete = end >= own.length;
    return {
      reports: await Promise.all(shown.map((report) => this.#summary(workspace, report, isLive))),
      nextOffset: complete ? null : end,
      complete,
    };
  }

  /** A part of the whole report, which is a text in JSON. */
  async result(page: { id: string; offset: number; expectedHash?: string | undefined }): Promise<EvaluationPageSchema> {
    const { id, offset, expectedHash } = page;
    const { report, summary } = await this.#find(id);
    const document = reportDocument(report, summary);
    const { sha256: hash } = textIdentity(document);
    if (expectedHash !== undefined && expectedHash !== hash) throw conflict('Report changed; restart pagination.');
    return { id, ...textPage(document, offset, { units: UNITS }), hash };
  }

  isBusy(): boolean {
    return this.#waiting > 0 || this.#active !== undefined;
  }

  /** Lets no start get lost, and ends what they have begun. */
  async close(): Promise<void> {
    await this.#starts.settled();
    await this.#stop();
  }

  async #find(id: string): Promise<{ report: ReportSchema; summary: EvaluationSummary }> {
    const workspace = this.services.store.workspace();
    const isLive = this.#liveness();
    const report = await new ReportStore(workspace).find(id);
    if (!report) throw new Refusal('AGENT_NOT_FOUND', 'Evaluation report is not in the selected workspace.');
    return { report, summary: await this.#summary(workspace, report, isLive) };
  }

  /** Ask before reading reports: a run that ends meanwhile has written its end by then. */
  #liveness(): (id: string) => boolean {
    const live = this.#active?.id;
    return (id) => id === live;
  }

  async #summary(
    workspace: string,
    { id, plan, fingerprint, status, createdAt, endedAt, outcomes }: ReportSchema,
    isLive: (id: string) => boolean,
  ): Promise<EvaluationSummary> {
    const now = await this.#plans.capture(plan).catch(() => undefined); // whatever is gone, it is not what was tried
    return {
      id,
      agentId: plan.agentId,
      createdAt,
      endedAt,
      status: status === 'running' && !isLive(id) ? 'interrupted' : status,
      completedTrials: outcomes.length,
      plannedTrials: trialsOf(plan),
      stale: this.services.store.workspace() !== workspace || now?.fingerprint !== fingerprint,
    };
  }
}
