import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import {
  type StartRequest,
  type WorkerEvent,
  WorkerEventSchema,
  type WorkerRequest,
} from '../contracts/executions/worker-messages.js';

const terminal: ReadonlySet<string> = new Set<WorkerEvent['type']>(['completed', 'cancelled', 'failed']);

/** For tests: makes a program of the source as it stands, in a folder of the checkout that the caller removes. */
export async function buildWorker(): Promise<string> {
  const outdir = resolve(import.meta.dirname, '../../.cache', `worker-${randomUUID()}`);
  await build({
    entryPoints: {
      main: join(import.meta.dirname, 'main.ts'),
      'script.thread': resolve(import.meta.dirname, '../../packages/pi-runtime/src/codemode/script.thread.ts'),
    },
    outdir,
    bundle: true,
    splitting: true,
    platform: 'node',
    format: 'esm',
    conditions: ['ulmira-source'],
    external: ['undici', 'quickjs-emscripten'], // they look for what lies beside them
    banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
    logLevel: 'error',
  });
  return outdir;
}

/** For tests: the real worker in a process of its own, seen as the host sees it. */
export class ForkedWorker {
  readonly events: WorkerEvent[] = [];
  readonly process: ChildProcess;
  readonly #listeners = new Set<() => void>();

  constructor(folder: string, variables: Readonly<Record<string, string>>, keys: Readonly<Record<string, string>>) {
    this.process = spawn(process.execPath, [join(folder, 'main.js')], {
      env: { PATH: process.env.PATH, ...variables },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
    });
    this.process.on('message', (message) => {
      this.events.push(WorkerEventSchema.parse(message));
      for (const listener of this.#listeners) listener();
    });
    this.send({ type: 'credentials', keys });
  }

  send(request: WorkerRequest): void {
    this.process.send(request);
  }

  /** Starts an execution and gives its id. */
  start(prompt: string, agentContext?: AgentContext, more: Partial<StartRequest> = {}): string {
    const executionId = randomUUID();
    this.send({
      type: 'start',
      executionId,
      target: { id: 'garden', name: 'Garden', kind: 'agent' },
      prompt,
      intent: 'conversation',
      profile: { provider: 'openai', model: 'scripted', thinkingLevel: 'off', tier: 'medium' },
      cache: { retention: 'short', warming: 'off', showNotices: false },
      agentContext,
      ...more,
    });
    return executionId;
  }

  /** The first event, past or to come, of this type that has what is asked for. */
  async heard<Type extends WorkerEvent['type']>(
    type: Type,
    isMeant: (event: Extract<WorkerEvent, { type: Type }>) => boolean = () => true,
  ): Promise<Extract<WorkerEvent, { type: Type }>> {
    const isThis = (event: WorkerEvent): event is Extract<WorkerEvent, { type: Type }> =>
      event.type === type && isMeant(event as Extract<WorkerEvent, { type: Type }>);
    for (;;) {
      const found = this.events.find(isThis);
      if (found) return found;
      await this.#next();
    }
  }

  /** All that was told of an execution, once it has ended. */
  async ended(executionId: string): Promise<WorkerEvent[]> {
    for (;;) {
      const events = this.events.filter((event) => 'executionId' in event && event.executionId === executionId);
      if (events.some(({ type }) => terminal.has(type))) return events;
      await this.#next();
    }
  }

  async run(...start: Parameters<ForkedWorker['start']>): Promise<WorkerEvent[]> {
    return this.ended(this.start(...start));
  }

  async exited(): Promise<void> {
    if (this.process.exitCode === null && this.process.signalCode === null) await once(this.process, 'exit');
  }

  #next(): Promise<void> {
    return new Promise((resolve, reject) => {
      const settle = () => {
        this.#listeners.delete(settle);
        this.process.off('exit', gone);
        resolve();
      };
      const gone = () => reject(new Error('The worker has ended.'));
      this.#listeners.add(settle);
      this.process.once('exit', gone);
    });
  }
}
