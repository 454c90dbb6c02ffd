import { setTimeout as wait } from 'node:timers/promises';
import { findAdvantage, type Marks, type ReachServices } from '../agents/service.js';
import { Refusal } from '../contracts/operation.js';
import type { CollectionSettingsSchema, ScheduleSchema } from '../contracts/schedules/schedule.js';
import { type Ask, explained } from './ask.js';
import type { Planner } from './planner.js';
import { refused } from './refusals.js';
import { type ReportServices, writeRunReport } from './run-report.js';
import { scheduledTask } from './scheduled-task.js';
import type { Run } from './state.js';

export interface WorkServices extends ReportServices, ReachServices {
  readonly marks: Marks;
  /** Hears which agent is at a scheduled task from now on. */
  readonly onRunBegun: (agentId: string) => void;
  /** Hears of every run that has ended. */
  readonly onRunEnded: (run: Run) => void;
}

export interface Assignment {
  readonly schedule: ScheduleSchema;
  readonly run: Run;
  readonly planner: Planner;
  /** What schedules in agent mode collect. */
  readonly collection: CollectionSettingsSchema;
  readonly signal: AbortSignal;
  readonly onProgress: (stage: string, fields?: Partial<Run>) => Promise<void>;
}

const LOOK_MS = 250;

/** What the application does with a due task. */
export class ScheduledWork {
  readonly #ask: Ask;

  constructor(private readonly services: WorkServices) {
    this.#ask = explained(services.ask);
  }

  isAgentBusy(agentId: string): boolean {
    return !this.services.marks.admits('dueTask', agentId);
  }

  async canSchedule(agentId: string): Promise<boolean> {
    const { marks, agents } = this.services;
    if (marks.switchingWorkspace || marks.removingConnection) return false; // no execution could start now
    if (!marks.admits('schedule', agentId)) return false;
    try {
      return !(await agents.get(agentId)).archived;
    } catch (error) {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return false;
      throw error;
    }
  }

  async requireSchedulable(agentId: string): Promise<void> {
    if (await this.canSchedule(agentId)) return;
    throw refused('Restore the Agent before creating, editing or resuming its schedules.');
  }

  /** Has the agent do the task. Fails when it does not succeed. */
  async run({ schedule, run, planner, collection, signal, onProgress }: Assignment): Promise<void> {
    const { agentId } = schedule;
    const task = scheduledTask(schedule, run.scheduledFor, agentId === 'daily-manager' ? collection : undefined);
    if (signal.aborted) throw cancelled();
    await onProgress('starting Agent');
    await this.#refuseAdvantage(agentId, planner);
    const request = {
      target: { id: agentId, name: agentId, kind: 'agent' },
      intent: 'activation',
      activationScope: `schedule:${schedule.id}`,
      prompt: `${task}\n${deliveryRule(run)}`,
    } as const;
    const { connectionSources: handoffSources, hasHeardOfAccounts = false, usersWords: plannedWords } = planner;
    const behind = { actsForUser: planner.agentId === undefined, plannedWords, handoffSources, hasHeardOfAccounts };
    let outcome = await this.#whenFree(agentId, signal, () => this.#ask('execution.start', request, behind));
    const { id: executionId } = outcome;
    this.services.onRunBegun(agentId);
    await onProgress('Agent running', { executionId });
    while (outcome.status === 'running') {
      if (signal.aborted) {
        await this.#ask('execution.cancel', { executionId });
        throw cancelled();
      }
      await wait(LOOK_MS, undefined, { signal }).catch(() => {}); // a stop is not kept waiting
      outcome = await this.#ask('execution.status', { executionId });
    }
    if (outcome.status !== 'succeeded') {
      throw new Error(`Agent ${outcome.status}: ${outcome.failure?.code ?? 'unknown'}; inspect execution record.`);
    }
    await onProgress('publishing scheduled result');
  }

  /** Somebody can have given the agent other work since the loop has found it free. */
  async #whenFree<Started>(agentId: string, signal: AbortSignal, start: () => Promise<Started>): Promise<Started> {
    for (;;) {
      try {
        return await start();
      } catch (error) {
        const refusal = error instanceof Refusal ? error : (error as Error).cause;
        const code = refusal instanceof Refusal ? refusal.code : undefined;
        const isEarly = code === 'EXECUTION_BUSY' || (code === 'AGENT_CONFLICT' && this.isAgentBusy(agentId));
        if (!isEarly) throw error;
      }
      await wait(LOOK_MS, undefined, { signal }).catch(() => {});
      if (signal.aborted) throw cancelled();
    }
  }

  /** The user can have given the agent more since another one has planned its task. */
  async #refuseAdvantage(agentId: string, planner: Planner): Promise<void> {
    if (planner.agentId === undefined || planner.administers) return;
    const advantage = await findAdvantage(this.services, agentId, planner.agentId);
    if (!advantage) return;
    throw new Error(
      `Another Agent has planned this task, and this one has ${advantage} by now. Save the schedule yourself to let it run.`,
    );
  }

  /** Gives the run with what became of its files. */
  async published(workspace: string, run: Run): Promise<Run> {
    try {
      await writeRunReport({ ...this.services, ask: this.#ask }, workspace, run);
      return { ...run, publication: 'saved' };
    } catch (error) {
      console.error(`The result of the scheduled run ${run.id} was not published:`, error);
      return { ...run, publication: 'failed' };
    }
  }

  ended(run: Run): void {
    this.services.onRunEnded(run);
  }
}

const cancelled = () => new Error('Scheduled work cancelled.');

const deliveryRule = ({ outputPath }: Run): string => {
  const folder = JSON.stringify(outputPath.replace(/result\.json$/, ''));
  return `Publish user-facing task results with render_ui; keep working data in work/ using file tools. Save deliverables using pathBase: shared under ${folder}. Choose filenames and formats appropriate to the task (for example index.html for a dashboard or report.md for a written report).`;
};
