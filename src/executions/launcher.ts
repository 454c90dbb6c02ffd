import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { DirectorySessions } from './directory-sessions.js';
import { type Endings, failed, stopped } from './endings.js';
import { Execution, type ExecutionRequest } from './execution.js';
import { type EvidenceStore, ExecutionEvidence } from './records/execution-evidence.js';
import type { WorkerPool } from './workers/worker-pool.js';

export interface LauncherOptions {
  /** Without a store, executions leave no evidence. */
  readonly records?: EvidenceStore;
  /** The folder of the workspace and that of the outputs are read when an execution begins, and stay its own. */
  readonly workspaceDirectory?: () => string;
  readonly outputDirectory?: () => string;
  /** The time limit of an execution that starts now; null for none. */
  readonly timeoutMs?: () => number | null;
}

/** Makes executions of requests, and has them begin. */
export class Launcher {
  constructor(
    private readonly options: LauncherOptions,
    private readonly workers: WorkerPool,
    private readonly sessions: DirectorySessions,
    private readonly endings: Endings,
    private readonly publish: (event: ExecutionEvent) => void,
  ) {}

  create(request: ExecutionRequest): Execution {
    const { context } = request;
    const workspaceDirectory = this.options.workspaceDirectory?.();
    const outputDirectory = this.options.outputDirectory?.();
    const agentContext = context && {
      ...structuredClone(context),
      sessionId: this.sessions.choose(request, context),
      ...(outputDirectory !== undefined && { sharedOutputDirectory: outputDirectory }),
    };
    const execution = new Execution(request, agentContext, { workspaceDirectory, outputDirectory });
    const { records } = this.options;
    if (records && agentContext && !agentContext.ephemeral) {
      const onLoss = () => this.endings.stop(execution, 'evidence');
      execution.evidence = new ExecutionEvidence(records, execution, agentContext, onLoss);
    }
    return execution;
  }

  start(execution: Execution): void {
    this.#warn(execution, execution.agentContext);
    this.#start(execution).catch((error) => {
      console.error(`Execution ${execution.id} could not be started:`, error);
      this.endings.finish(execution, failed('INTERNAL_ERROR'));
    });
  }

  /** What the agent must do without stands at the head of its answer. */
  #warn(execution: Execution, context?: AgentContext): void {
    const { inputWarnings = [], connectionWarnings = [], resourceWarnings = [] } = context ?? {};
    const warnings = [...inputWarnings, ...connectionWarnings, ...resourceWarnings];
    if (warnings.length === 0) return;
    const delta = `${warnings.join('\n')}\n\n`;
    execution.append(delta);
    this.publish({ type: 'text', executionId: execution.id, delta });
  }

  /** No worker hears of it before what the agent is told is on disk. */
  async #start(execution: Execution): Promise<void> {
    const { evidence, pending } = execution;
    try {
      await (evidence && pending.add(evidence.prepare()));
    } catch (error) {
      console.error(`Evidence of execution ${execution.id} could not be prepared:`, error);
      evidence?.lose(error);
    }
    if (!execution.isOpen) return;
    if (evidence?.incomplete || execution.stopping) this.endings.finish(execution, stopped(execution));
    else this.#launch(execution);
  }

  #launch(execution: Execution): void {
    const { id: executionId, target, prompt, intent, images, profile, cache } = execution;
    const { workspaceDirectory, agentContext } = execution;
    const work = { executionId, target, prompt, intent, images, profile, cache, workspaceDirectory, agentContext };
    try {
      this.workers.start({ type: 'start', ...work });
    } catch (error) {
      console.error(`No worker could be started for ${target.id}:`, error);
      this.workers.drop(target.id);
      this.endings.finish(execution, failed('RUNTIME_UNAVAILABLE'));
      return;
    }
    const limits = [this.options.timeoutMs?.() ?? 0, execution.timeoutMs ?? 0].filter((limit) => limit > 0);
    if (limits.length > 0) execution.after(Math.min(...limits), () => this.endings.stop(execution, 'time-limit'));
  }
}
