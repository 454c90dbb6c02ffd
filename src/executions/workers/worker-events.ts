import type { ExecutionEvent } from '../../contracts/executions/execution-event.js';
import { MAX_TOOLS } from '../../contracts/executions/execution-record.js';
import type { ToolCallSchema } from '../../contracts/executions/tool-evidence.js';
import type { WorkerEvent, WorkerEventOf, WorkerFailureKind } from '../../contracts/executions/worker-messages.js';
import type { ErrorCode } from '../../contracts/failure.js';
import type { AccessQuestions } from '../access/access-questions.js';
import { type Endings, failed, stopped } from '../endings.js';
import type { Execution } from '../execution.js';
import type { OperationCalls } from '../operation-calls.js';
import type { PublishedResults } from '../published-results.js';
import { appendAnalysisTrace, MAX_EVENTS } from '../records/analysis-trace.js';
import type { Steering } from '../steering.js';
import type { WorkerPool } from './worker-pool.js';

const failureCodes: Readonly<Record<WorkerFailureKind, ErrorCode>> = {
  'credential-missing': 'PROVIDER_CREDENTIAL_MISSING',
  'credential-rejected': 'PROVIDER_CREDENTIAL_REJECTED',
  'model-unavailable': 'MODEL_UNAVAILABLE',
  timeout: 'EXECUTION_TIMEOUT',
  'runtime-unavailable': 'RUNTIME_UNAVAILABLE',
  failed: 'EXECUTION_FAILED',
};

/** What can only come while the execution runs. */
type EventOfRun = Exclude<WorkerEvent, { type: 'ready' | 'cache_status' | 'cache_usage' }>;

/** Who answers the requests of workers. */
export interface Answers {
  readonly calls: OperationCalls;
  readonly access: AccessQuestions;
  readonly results: PublishedResults;
}

/** Takes what a worker tells of an execution: keeps it, passes it on, and has requests answered. */
export class WorkerEvents {
  constructor(
    private readonly workers: WorkerPool,
    private readonly endings: Endings,
    private readonly steering: Steering,
    private readonly answers: Answers,
    private readonly publish: (event: ExecutionEvent) => void,
  ) {}

  receive(execution: Execution, event: Exclude<WorkerEvent, { type: 'ready' }>): void {
    if (event.type === 'cache_status') this.#noteCache(execution, event);
    else if (event.type === 'cache_usage') this.#countCacheUsage(execution, event);
    else if (execution.isOpen) this.#follow(execution, event);
  }

  #follow(execution: Execution, event: EventOfRun): void {
    const { analysis, evidence, pending } = execution;
    const { calls, access, results } = this.answers;
    switch (event.type) {
      case 'progress':
        execution.progress = event.label;
        this.publish(event);
        break;
      case 'text':
        execution.append(event.delta);
        this.publish(event);
        break;
      case 'conversation':
        if (event.phase === 'start' && event.message.role === 'assistant') execution.beginAnswer(event.message.id);
        if (event.phase === 'end' && event.message.role === 'user') execution.hear(event.message.text);
        this.publish(event);
        break;
      case 'thinking':
        this.publish(event);
        break;
      case 'input':
        this.steering.note(execution, event.receipt);
        break;
      case 'tool':
        noteTool(execution, event.tool);
        evidence?.checkpoint();
        break;
      case 'trace':
        appendAnalysisTrace(analysis, event.event);
        evidence?.checkpoint();
        break;
      case 'usage':
        analysis.usage.push(event.usage);
        evidence?.checkpoint();
        break;
      case 'output_error':
        execution.outputFailure ??= { code: 'OUTPUT_WRITE_FAILED', message: PRESENTATION_FAILED };
        break;
      case 'operation_request':
        expectAnswer(pending.add(calls.answer(execution, event)));
        break;
      case 'output_write':
        expectAnswer(pending.add(results.write(execution, event)));
        break;
      case 'ui_preview':
        expectAnswer(pending.add(results.show(execution, event)));
        break;
      case 'file_access_request':
      case 'disclosure_request':
      case 'web_access_request':
      case 'own_change_request':
        expectAnswer(access.answer(execution, event));
        break;
      case 'completed':
        this.endings.finish(execution, { status: 'succeeded', failure: null });
        break;
      case 'cancelled':
        this.endings.finish(execution, stopped(execution));
        break;
      case 'failed':
        this.endings.finish(execution, failed(failureCodes[event.kind], event.detail));
        break;
      default:
        event satisfies never;
    }
  }

  #noteCache(execution: Execution, { state }: WorkerEventOf<'cache_status'>): void {
    this.workers.noteCache(execution.target.id, state);
    const { analysis, status } = execution;
    // While an execution runs, its worker puts the notice into the trace itself.
    if (!state.effective.showNotices || status === 'running' || analysis.events.length >= MAX_EVENTS) return;
    analysis.events.push(execution.trace('runtime', 'Prompt cache warming', state, state.observedAt));
    this.#amend(execution);
  }

  #countCacheUsage(execution: Execution, { entryId, usage }: WorkerEventOf<'cache_usage'>): void {
    if (execution.cacheUsage.has(entryId)) return;
    execution.cacheUsage.add(entryId);
    execution.analysis.usage.push(usage);
    execution.analysis.events.push(execution.trace('runtime', 'Cache warming usage', { entryId, usage }));
    this.#amend(execution);
  }

  /** What cannot be recorded must not go on costing money. */
  #amend(execution: Execution): void {
    execution.evidence?.amend().catch((error) => {
      console.error(`Late evidence of execution ${execution.id} could not be saved:`, error);
      this.workers.stopCacheWarming();
    });
  }
}

/** An answer tells its own failures; another one is a fault of ours, and must not end the host. */
function expectAnswer(answer: Promise<void>): void {
  answer.catch((error) => console.error('A worker got no answer:', error));
}

const PRESENTATION_FAILED =
  'Output presentation failed. Inspect the result or correct tool arguments before claiming success.';

/** The end of a call completes what its start has told. */
function noteTool(execution: Execution, tool: ToolCallSchema): void {
  const known = execution.tools.find(({ callId }) => callId === tool.callId);
  if (known) Object.assign(known, { status: tool.status, startedAt: tool.startedAt, endedAt: tool.endedAt });
  else if (execution.tools.length < MAX_TOOLS) execution.tools.push({ ...tool });
  else execution.toolsTruncated = true;
}
