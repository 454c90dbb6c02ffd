import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { StartRequest, WorkerEvent, WorkerRequest } from '../contracts/executions/worker-messages.js';
import { AgentRuntime, type AgentRuntimeOptions } from './agent-runtime.js';
import type { ExecutionRequest } from './execution.js';
import type { WorkerHandle } from './workers/worker-handle.js';

/** A worker for tests that does what it is told, when it is told. */
export class ScriptedWorker implements WorkerHandle {
  readonly heard: WorkerRequest[] = [];
  isDeaf = false;
  isKilled = false;
  #onEvent = (_message: unknown) => {};
  #onExit = () => {};

  send(request: WorkerRequest): void {
    if (this.isDeaf) throw new Error('closed');
    this.heard.push(request);
  }
  onEvent(listener: (message: unknown) => void): void {
    this.#onEvent = listener;
  }
  onExit(listener: () => void): void {
    this.#onExit = listener;
  }
  kill(): void {
    this.isKilled = true;
    this.#onExit();
  }

  get started(): StartRequest[] {
    return this.heard.filter((request) => request.type === 'start');
  }

  /** Speaks of the execution that was started last, unless the event names another. */
  say(event: { type: WorkerEvent['type']; executionId?: string } & Record<string, unknown>): void {
    this.#onEvent({ ...(event.type !== 'ready' && { executionId: this.started.at(-1)?.executionId }), ...event });
  }
  sayRaw(message: unknown): void {
    this.#onEvent(message);
  }
  exit(): void {
    this.#onExit();
  }
}

/** Gives scripted workers in place of processes. */
export function scriptedWorkers() {
  const workers: ScriptedWorker[] = [];
  const fork = () => {
    const worker = new ScriptedWorker();
    workers.push(worker);
    return worker;
  };
  const worker = (): ScriptedWorker => {
    const latest = workers.at(-1);
    if (!latest) throw new Error('No worker was started.');
    return latest;
  };
  return { fork, workers, worker };
}

/** A runtime whose workers are scripted. */
export function scriptedRuntime(options: Partial<AgentRuntimeOptions> = {}) {
  const { fork, ...scripted } = scriptedWorkers();
  const events: ExecutionEvent[] = [];
  const runtime = new AgentRuntime({ fork, publish: (event) => events.push(event), ...options });
  return { runtime, events, ...scripted };
}

export const request = (changes: Partial<ExecutionRequest> = {}): ExecutionRequest => ({
  target: { id: 'writer', name: 'Writer', kind: 'agent' },
  prompt: 'Write.',
  profile: { tier: 'low', provider: 'openai', model: 'scripted', thinkingLevel: 'off' },
  ...changes,
});

export const agentContext = (changes: Partial<AgentContext> = {}): AgentContext => ({
  id: 'writer',
  ownership: 'user',
  revision: 1,
  cwd: '/workspace/agents/writer',
  new: false,
  bash: false,
  resources: {},
  inputs: [],
  outputRules: '',
  ontologyAccess: 'none',
  ...changes,
});
