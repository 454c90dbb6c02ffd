import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { onTestFinished, vi } from 'vitest';
import { wholeText } from '../../tests/kit/whole-text.js';
import { Marks } from '../agents/service.js';
import type { AgentRequestContext } from '../contracts/call.js';
import { Refusal } from '../contracts/operation.js';
import { ScheduleConfig, type ScheduleSchema, ScheduleUpdateSchema } from '../contracts/schedules/schedule.js';
import type { ScheduleRunSchema, ScheduleRunSummarySchema } from '../contracts/schedules/schedule-run.js';
import type { ScheduleRunPageSchema } from '../contracts/schedules/schedules.js';
import { type ScheduleServices, Schedules } from './service.js';

type Settings = Partial<ScheduleConfig>;

/**
 * Schedules in a folder of their own, with a clock that stands still until the test moves it. Agents work until the test
 * ends their work, or succeed at once when they are quick.
 */
export class ScheduledLab {
  /** Agents that are busy with something else, and those that cannot be asked for. */
  readonly busy = new Set<string>();
  readonly archived = new Set<string>();
  readonly broken = new Set<string>();
  isQuick = false;
  /** How often somebody else is a moment faster when an agent is to start. */
  rivals = 0;
  /** What agents were told, in order. */
  readonly tasks: { agentId: string; prompt: string; executionId: string }[] = [];
  /** What became of their work. */
  readonly outcomes = new Map<string, 'running' | 'succeeded' | 'failed' | 'cancelled'>();
  /** Published files by their path. */
  readonly files = new Map<string, string>();
  /** What the output folder does with files. */
  disk: 'sound' | 'full' | 'stuck' = 'sound';
  readonly ended: string[] = [];
  readonly marks = new Marks((agentId) => this.busy.has(agentId) || this.#isWorking(agentId));
  schedules: Schedules;
  #generation = 0;

  private constructor(readonly workspace: string) {
    this.schedules = this.#open();
  }

  static async open(now: string): Promise<ScheduledLab> {
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.parse(now) });
    const lab = new ScheduledLab(await mkdtemp(join(tmpdir(), 'scheduled-')));
    onTestFinished(async () => {
      await lab.schedules.close();
      vi.useRealTimers();
      await rm(lab.workspace, { recursive: true });
    });
    return lab;
  }

  /** The application dies without a word, and nobody has opened it again yet. */
  kill(): void {
    this.#generation++;
    vi.clearAllTimers();
    for (const id of this.outcomes.keys()) this.outcomes.set(id, 'failed'); // agents die with it
  }

  start(): void {
    this.schedules = this.#open();
    this.schedules.start();
  }

  /** Moves the clock, as if the computer had slept. Resolves when the schedules have seen it. */
  async at(instant: string): Promise<void> {
    vi.setSystemTime(Date.parse(instant) - 1_000);
    await this.look();
  }

  async look(): Promise<void> {
    vi.advanceTimersByTime(1_000);
    await this.schedules.list(); // it waits for its turn
  }

  create(settings: Settings, agent?: AgentRequestContext): Promise<ScheduleSchema> {
    return this.schedules.create(ScheduleConfig.parse({ ...task, id: randomUUID(), ...settings }), agent);
  }

  async update({ id, ...known }: ScheduleSchema, changes: Settings, agent?: AgentRequestContext) {
    const { state: _state, nextRunAt: _next, revision: expectedRevision, ...settings } = known;
    return this.schedules.update(
      ScheduleUpdateSchema.parse({ ...settings, ...changes, scheduleId: id, expectedRevision }),
      agent,
    );
  }

  /** Ends the work on a task, counted from 0. */
  async end(task: number, status: 'succeeded' | 'failed' = 'succeeded'): Promise<void> {
    const executionId = await this.begun(task);
    this.outcomes.set(executionId, status);
    await this.idle();
  }

  /** The execution of a task, once the agent has it. */
  async begun(task: number): Promise<string> {
    for (;;) {
      const begun = this.tasks[task];
      if (begun) return begun.executionId;
      await wait(1);
    }
  }

  async idle(): Promise<void> {
    while (this.schedules.isBusy()) await wait(1);
  }

  /** The newest first. */
  async runs({ id: scheduleId }: { id: string }): Promise<ScheduleRunSummarySchema[]> {
    const runs: ScheduleRunSummarySchema[] = [];
    for (let offset: number | null = 0; offset !== null; ) {
      const page: Awaited<ReturnType<Schedules['history']>> = await this.schedules.history({ scheduleId, offset });
      runs.push(...page.runs);
      offset = page.nextOffset;
    }
    return runs;
  }

  /** The whole record of a run. */
  async record(scheduleId: string, runId: string): Promise<ScheduleRunSchema> {
    const text = await wholeText<ScheduleRunPageSchema>((offset, last) =>
      this.schedules.inspectRun({ scheduleId, runId, offset, expectedHash: last?.sha256 }),
    );
    return JSON.parse(text);
  }

  #open(): Schedules {
    return new Schedules(this.#services(this.#generation));
  }

  #services(generation: number): ScheduleServices {
    const silence = new Promise<never>(() => {});
    const living = <Result>(work: () => Result) => (generation === this.#generation ? work() : silence);
    const ask = async (operation: string, input: Record<string, unknown>) =>
      living(() => this.#answer(operation, input));
    return {
      ask: ask as ScheduleServices['ask'],
      marks: this.marks,
      agents: { get: async (id) => this.#agent(id) },
      connections: { list: () => [], applicationBindings: () => [] },
      records: { find: async () => ({}) as never },
      store: { workspace: () => this.workspace, outputPlace: () => ({ workspace: this.workspace, configured: null }) },
      outputs: {
        write: async (_place, { path, content }) => {
          if (this.disk === 'full') throw new Error('The disk is full.');
          return (this.disk === 'stuck' ? silence : living(() => void this.files.set(path, content))) as never;
        },
      },
      onRunBegun: () => {},
      onRunEnded: ({ id }) => this.ended.push(id),
    };
  }

  #isWorking(agentId: string): boolean {
    const own = this.tasks.filter((task) => task.agentId === agentId);
    return own.some(({ executionId }) => this.outcomes.get(executionId) === 'running');
  }

  #agent(id: string) {
    if (this.broken.has(id)) throw new Refusal('AGENT_STORAGE_FAILED');
    return { id, archived: this.archived.has(id) } as never;
  }

  #answer(operation: string, input: Record<string, unknown>) {
    const executionId = String(input.executionId ?? randomUUID());
    if (operation === 'execution.start') {
      if (this.rivals-- > 0) throw new Refusal('EXECUTION_BUSY');
      const { target, prompt } = input as { target: { id: string }; prompt: string };
      this.tasks.push({ agentId: target.id, prompt, executionId });
      this.outcomes.set(executionId, this.isQuick ? 'succeeded' : 'running');
    }
    if (operation === 'execution.cancel') this.outcomes.set(executionId, 'cancelled');
    if (operation === 'execution.output') return { text: 'All is well.', nextCursor: null, truncated: false };
    return { id: executionId, status: this.outcomes.get(executionId), failure: null };
  }
}

const task = {
  agentId: 'writer',
  prompt: 'Look after the lab.',
  firstRunAt: '2024-01-01T00:00:00Z',
  intervalMinutes: 60,
  collectionMode: 'instructions',
} as const;
