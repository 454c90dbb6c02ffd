import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { AnalysisSchema } from '../contracts/executions/analysis.js';
import type { ExecutionOutputSchema } from '../contracts/executions/execution.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { ExecutionTextSchema } from '../contracts/executions/execution-history.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../contracts/executions/execution-message.js';
import type { ExecutionOutcomeSchema, HandoffSchema } from '../contracts/executions/execution-outcome.js';
import type { ToolEvidenceSchema } from '../contracts/executions/tool-evidence.js';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import type { CacheRuntimeStateSchema } from '../contracts/models/cache.js';
import { Refusal } from '../contracts/operation.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { AccessQuestions } from './access/access-questions.js';
import type { Authorities } from './access/authorities.js';
import { DirectorySessions } from './directory-sessions.js';
import { Endings, failed, NOT_PREPARED } from './endings.js';
import type { Execution, ExecutionRequest } from './execution.js';
import { outcomeOf } from './execution-view.js';
import { Executions } from './executions.js';
import { attachmentsToCarry, recordHandoff, requireAssistantTurn } from './handoff.js';
import { Launcher, type LauncherOptions } from './launcher.js';
import { callerStopped, OperationCalls } from './operation-calls.js';
import { OutputPages } from './output-pages.js';
import { type AgentOutputs, type AgentPreviews, PublishedResults } from './published-results.js';
import { Steering } from './steering.js';
import { type Answers, WorkerEvents } from './workers/worker-events.js';
import type { WorkerHandle } from './workers/worker-handle.js';
import { WorkerPool } from './workers/worker-pool.js';

export interface AgentRuntimeOptions extends LauncherOptions {
  readonly fork: () => WorkerHandle;
  /** Told when a worker will soon be needed. */
  readonly expectFork?: () => void;
  readonly outputs?: AgentOutputs;
  readonly previews?: AgentPreviews;
  readonly publish?: (event: ExecutionEvent) => void;
  readonly authorities?: Partial<Authorities>;
}

/** Owns every execution of the application: each runs in a process of its own and ends exactly once. */
export class AgentRuntime {
  readonly #executions = new Executions();
  readonly #pages = new OutputPages();
  readonly #workers: WorkerPool;
  readonly #sessions: DirectorySessions;
  readonly #steering: Steering;
  readonly #answers: Answers;
  readonly #endings: Endings;
  readonly #launcher: Launcher;
  readonly #events: WorkerEvents;
  readonly #unsubscribe: (() => void) | undefined;

  constructor(private readonly options: AgentRuntimeOptions) {
    const { fork, outputs, previews, authorities = {} } = options;
    const publish = (event: ExecutionEvent) => this.#publish(event);
    const workers = new WorkerPool(fork, {
      heard: (targetId, event) => this.#hear(targetId, event),
      ended: (executionId) => this.#fail(executionId),
      released: (directory) => this.#sessions.forget(directory),
    });
    this.#workers = workers;
    this.#sessions = new DirectorySessions(workers);
    this.#steering = new Steering(workers, publish);
    this.#answers = {
      calls: new OperationCalls(workers, authorities.invoke),
      access: new AccessQuestions(workers, authorities),
      results: new PublishedResults(workers, publish, { outputs, previews, ...authorities }),
    };
    this.#endings = new Endings(this.#executions, workers, this.#steering, publish, authorities.release);
    this.#launcher = new Launcher(options, workers, this.#sessions, this.#endings, publish);
    this.#events = new WorkerEvents(workers, this.#endings, this.#steering, this.#answers, publish);
    this.#unsubscribe = outputs?.subscribe((output) => this.#noteOutput(output));
  }

  /** An agent is about to be asked; without a target, nobody knows which one. */
  expect(targetId?: string): void {
    if (targetId === undefined || !this.#workers.has(targetId)) this.options.expectFork?.();
  }

  /** Begins an execution and tells at once how it stands. Refuses while the target runs another one. */
  start(request: ExecutionRequest): ExecutionOutcomeSchema {
    return outcomeOf(this.#begin(request));
  }

  /**
   * Resolves when nothing can lose any more what the user has said to the execution, with how it stands then. Refuses when
   * not even its task could be kept, since it has not begun.
   */
  async kept(executionId: string): Promise<ExecutionOutcomeSchema> {
    const execution = this.#executions.get(executionId);
    const { evidence } = execution;
    await evidence?.wordsKept;
    if (evidence && !evidence.snapshotReady) {
      throw new Refusal('AGENT_STORAGE_FAILED', `${NOT_PREPARED} ${evidence.fault}`.trim());
    }
    return outcomeOf(execution);
  }

  /** Runs an execution to its end. What an agent waits for is stopped together with that agent. */
  async run(request: ExecutionRequest): Promise<{ outcome: ExecutionOutcomeSchema; text: string }> {
    const execution = this.#begin(request);
    void callerStopped().then(() => this.#endings.stop(execution, 'cancelled'));
    await execution.done;
    return { outcome: outcomeOf(execution), text: execution.text };
  }

  #begin(request: ExecutionRequest): Execution {
    this.#refuseWhileActive(request.target.id);
    const execution = this.#launcher.create(request);
    this.#executions.add(execution);
    for (const old of this.#executions.takeOld()) this.#forget(old);
    this.#launcher.start(execution);
    return execution;
  }

  /** Without an id, the execution that began last. */
  status(executionId?: string): ExecutionOutcomeSchema {
    if (executionId !== undefined) return outcomeOf(this.#executions.get(executionId));
    const last = this.last();
    if (!last) throw new Refusal('EXECUTION_NOT_FOUND');
    return last;
  }

  last(): ExecutionOutcomeSchema | null {
    const last = this.#executions.all().at(-1);
    return last ? outcomeOf(last) : null;
  }

  output({ executionId, cursor }: ExecutionOutputSchema): ExecutionTextSchema {
    return this.#pages.read(this.#executions.get(executionId), cursor);
  }

  /** What was observed so far; it grows while the execution runs. */
  analysis(executionId: string): AnalysisSchema | undefined {
    return this.#executions.find(executionId)?.analysis;
  }

  /** The calls so far; none of an execution that this run of the application does not know. */
  tools(executionId: string): readonly ToolEvidenceSchema[] {
    return this.#executions.find(executionId)?.tools ?? [];
  }

  isLive(executionId: string): boolean {
    return this.#executions.find(executionId)?.status === 'running';
  }

  /** Without a target, whether anything runs. */
  isBusy(targetId?: string): boolean {
    return targetId === undefined
      ? this.#executions.active().length > 0
      : this.#executions.activeOf(targetId) !== undefined;
  }

  activeExecutionId(targetId: string): string | null {
    return this.#executions.activeOf(targetId)?.id ?? null;
  }

  /** Resolves when the execution has ended, or at once for the agent that stops itself. */
  async cancel(executionId: string): Promise<ExecutionOutcomeSchema> {
    const execution = this.#executions.get(executionId);
    this.#endings.stop(execution, 'cancelled');
    if (execution.status === 'running') await Promise.race([execution.done, callerStopped()]);
    return outcomeOf(execution);
  }

  /** Stops what the target does and ends its worker, even when that was idle. */
  async cancelTarget(targetId: string): Promise<void> {
    const active = this.#executions.activeOf(targetId);
    if (active) await this.cancel(active.id);
    this.#workers.drop(targetId);
  }

  async stopAll(): Promise<void> {
    await Promise.all(this.#executions.active().map(({ id }) => this.cancel(id)));
  }

  submitMessage(message: ExecutionMessageSchema): MessageReceiptSchema {
    return this.#steering.submit(this.#executions.get(message.executionId), message);
  }

  requestHandoff(executionId: string, target: HandoffSchema['target'], context: string): HandoffSchema {
    return recordHandoff(requireAssistantTurn(this.#executions.find(executionId), 'Handoff'), target, context);
  }

  /** Notes who goes on with what an execution has handed over. */
  noteContinuation(executionId: string, continuedBy: string): void {
    const execution = this.#executions.get(executionId);
    if (!execution.handoff) return;
    execution.handoff = { ...execution.handoff, executionId: continuedBy };
    execution.evidence?.amend().catch((error) => console.error('A continued handoff was not noted:', error));
  }

  /** What the user asked the primary assistant for in this turn. */
  routingPrompt(executionId: string): string {
    return requireAssistantTurn(this.#executions.find(executionId), 'Routing').prompt;
  }

  connectionContext(executionId: string): AgentContext | undefined {
    return structuredClone(this.#executions.get(executionId).agentContext);
  }

  handoffImages(executionId: string): Execution['images'] {
    return attachmentsToCarry(this.#executions, executionId, 'images');
  }

  handoffFiles(executionId: string): Execution['files'] {
    return attachmentsToCarry(this.#executions, executionId, 'files');
  }

  /** The conversation that the directory is in, if this run of the application knows of one. */
  currentSession(directory: string): string | null {
    return this.#sessions.current(directory) ?? null;
  }

  newSession(agentId: string, directory: string): { agentId: string; sessionId: string } {
    this.#refuseWhileActive(agentId);
    this.#workers.drop(agentId);
    return { agentId, sessionId: this.#sessions.renew(directory) };
  }

  /** Forgets an idle target with all that it did. */
  removeTarget(targetId: string, directory?: string): void {
    if (this.isBusy(targetId)) throw new Refusal('EXECUTION_BUSY');
    this.#workers.drop(targetId);
    if (directory !== undefined) this.#sessions.forget(directory);
    for (const execution of this.#executions.takeOf(targetId)) {
      if (execution.agentContext) this.#sessions.forget(execution.agentContext.cwd);
      this.#pages.forget(execution.id);
    }
  }

  /** After a change of provider keys: what runs goes on with the old ones, what starts next has the new. */
  refreshCredentials(): void {
    this.#workers.outdateAll();
    this.#workers.stopCacheWarming();
  }

  stopCacheWarming(): void {
    this.#workers.stopCacheWarming();
  }

  cacheStatus(targetId: string): CacheRuntimeStateSchema | null {
    return this.#workers.cacheOf(targetId) ?? null;
  }

  /** For the end of the process. What still runs is left as interrupted; `stopAll` ends it properly. */
  dispose(): void {
    this.#unsubscribe?.();
    for (const execution of this.#executions.active()) this.#endings.abandon(execution);
    this.#workers.killAll();
  }

  #hear(targetId: string, event: WorkerEvent): void {
    if (event.type === 'ready') return;
    const execution = this.#executions.find(event.executionId);
    if (execution?.target.id !== targetId) return; // a worker speaks for its own target only
    this.#events.receive(execution, event);
  }

  #fail(executionId: string): void {
    const execution = this.#executions.find(executionId);
    if (execution) this.#endings.finish(execution, failed('RUNTIME_UNAVAILABLE'));
  }

  #noteOutput(output: OutputWriteResultSchema): void {
    const execution = this.#executions.find(output.attribution.executionId ?? '');
    if (execution?.status !== 'running') return;
    execution.analysis.events.push(execution.trace('output', output.path, output, output.writtenAt));
    execution.evidence?.checkpoint({ urgent: true });
    this.#publish({ type: 'output', executionId: execution.id, output });
  }

  #forget({ id, target }: Execution): void {
    this.#pages.forget(id);
    if (this.#workers.cacheOf(target.id)?.executionId !== id) return;
    this.#workers.send(target.id, { type: 'cache_stop' });
    this.#workers.noteCache(target.id, undefined);
  }

  #refuseWhileActive(targetId: string): void {
    const active = this.activeExecutionId(targetId);
    if (active === null) return;
    throw new Refusal('EXECUTION_BUSY', `Active execution: ${active}. Inspect execution.status or agents.state.`);
  }

  #publish(event: ExecutionEvent): void {
    try {
      this.options.publish?.(event);
    } catch (error) {
      console.error('A listener of executions failed:', error);
    }
  }
}
