import type { AgentSchedules } from '../agents/service.js';
import type { AgentRequestContext } from '../contracts/call.js';
import { type ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import type {
  CollectionSettingsSchema,
  ScheduleConfig,
  ScheduleSchema,
  ScheduleSummarySchema,
  ScheduleUpdateSchema,
} from '../contracts/schedules/schedule.js';
import type {
  ScheduleControlSchema,
  ScheduleHistorySchema,
  ScheduleRunInspectSchema,
} from '../contracts/schedules/schedules.js';
import type { Ground, Opened } from '../kernel/roster.js';
import { cutText } from '../kernel/text.js';
import { ActiveRuns } from './active-runs.js';
import { type Planner, plannerOf, withPlanner } from './planner.js';
import { beingDeleted, refused } from './refusals.js';
import { historyPage, latestRuns, runPage } from './run-history.js';
import { findSchedule, refuseCollection, refuseTwoSources, updated, withCreated } from './schedule-changes.js';
import { controlSchedule, pauseAgent } from './schedule-control.js';
import { ScheduleLoop } from './schedule-loop.js';
import { deleteAgentSchedules, deleteSchedule } from './schedule-removal.js';
import { keyOf, ScheduleStore } from './schedule-store.js';
import { ScheduledWork, type WorkServices } from './scheduled-work.js';
import type { ServiceParts } from './service-parts.js';
import { collectionOf, isRunning, type Run, type State, withSchedules } from './state.js';

export type { Ask } from './ask.js';

export interface ScheduleServices extends WorkServices {
  readonly store: WorkServices['store'] & { workspace(): string };
}

export interface Scheduling {
  /** What agents do at set times. */
  readonly schedules: Schedules;
}

export const openSchedules = ({ roster }: Ground, services: ScheduleServices): Opened<Scheduling> => ({
  schedules: roster.add('schedules', new Schedules(services), {
    close: (schedules) => schedules.close(),
    holdsWorkspace: (schedules) => schedules.isBusy(),
    isAtWork: (schedules) => schedules.isBusy(),
  }),
});

/** Tasks that agents do at set times while the application is open, and what became of each time. */
export class Schedules implements AgentSchedules {
  readonly #parts: ServiceParts;
  readonly #loop: ScheduleLoop;

  constructor(services: ScheduleServices) {
    this.#parts = {
      store: new ScheduleStore(() => services.store.workspace()),
      work: new ScheduledWork(services),
      active: new ActiveRuns(),
      deleting: new Set(),
    };
    this.#loop = new ScheduleLoop(this.#parts);
  }

  /** From now on tasks begin when they are due. */
  start(): void {
    this.#loop.start();
  }

  /** Stops all runs. Resolves when their ends are published and saved. */
  close(): Promise<void> {
    return this.#loop.close();
  }

  isBusy(): boolean {
    return this.#parts.active.size > 0 || this.#parts.deleting.size > 0;
  }

  /** `agent` is the run that plans it; without one, the user does. */
  async create(config: ScheduleConfig, agent?: AgentRequestContext): Promise<ScheduleSchema> {
    const { store, work, deleting } = this.#parts;
    const words = await agent?.usersWords(); // can take a second, in which others need their schedules
    return store.access(async (file) => {
      if (deleting.has(keyOf(file.workspace, config.id))) throw beingDeleted();
      refuseTwoSources(config);
      await work.requireSchedulable(config.agentId);
      refuseCollection(config);
      const create = (state: State) => {
        const next = withCreated(state, config);
        return next === state ? state : withPlanner(next, config.id, agent, words);
      };
      return findSchedule(await file.revise(create), config.id);
    });
  }

  async update(request: ScheduleUpdateSchema, agent?: AgentRequestContext): Promise<ScheduleSchema> {
    const { store, work, active, deleting } = this.#parts;
    const { scheduleId, expectedRevision, agentId } = request;
    const words = await agent?.usersWords();
    return store.access(async (file) => {
      const schedule = findSchedule(await file.read(), scheduleId);
      if (schedule.revision !== expectedRevision) throw refused('Schedule changed. Reload before editing.');
      const key = keyOf(file.workspace, scheduleId);
      if (active.has(key) || deleting.has(key)) throw refused('Stop the active run before editing this schedule.');
      if (agentId !== schedule.agentId) throw refused('The Agent of an existing schedule cannot change.');
      await work.requireSchedulable(agentId);
      refuseTwoSources(request);
      refuseCollection(request);
      const next = updated(schedule, request, Date.now());
      await file.revise((state) => withPlanner(withSchedules(state, [next]), scheduleId, agent, words));
      return next;
    });
  }

  list(): Promise<{ schedules: ScheduleSummarySchema[] }> {
    const { store, active } = this.#parts;
    const summaryOf = (schedule: ScheduleSchema, workspace: string): ScheduleSummarySchema => {
      const { id, agentId, name, state, nextRunAt, intervalMinutes, recurrence, timeZone, revision } = schedule;
      return {
        id,
        agentId,
        name,
        state,
        nextRunAt,
        intervalMinutes,
        recurrence,
        timeZone,
        revision,
        promptPreview: cutText(schedule.prompt, { units: 80 }),
        running: active.has(keyOf(workspace, id)),
      };
    };
    return store.access(async (file) => ({
      schedules: (await file.read()).schedules.map((schedule) => summaryOf(schedule, file.workspace)),
    }));
  }

  inspect(scheduleId: string, includeRuns: boolean) {
    return this.#parts.store.access(async (file) => ({
      schedule: findSchedule(await file.read(), scheduleId),
      runs: includeRuns ? await latestRuns(file, scheduleId, { offset: 0, count: 1 }) : [],
    }));
  }

  history(request: ScheduleHistorySchema) {
    return this.#parts.store.access((file) => historyPage(file, request));
  }

  inspectRun(request: ScheduleRunInspectSchema) {
    return this.#parts.store.access((file) => runPage(file, request));
  }

  control(request: ScheduleControlSchema): Promise<ScheduleSchema> {
    return controlSchedule(this.#parts, request);
  }

  delete(scheduleId: string): Promise<void> {
    return deleteSchedule(this.#parts, scheduleId);
  }

  /** What existing schedules of the daily manager collect. Settings that are given are saved first. */
  collectionSettings(settings?: CollectionSettingsSchema): Promise<CollectionSettingsSchema> {
    return this.#parts.store.access(async (file) =>
      collectionOf(await file.revise((state) => (settings ? { ...state, collection: settings } : state))),
    );
  }

  pauseAgent(agentId: string): Promise<void> {
    return pauseAgent(this.#parts, agentId);
  }

  deleteAgent(agentId: string, putAside: (folders: readonly string[]) => Promise<unknown>): Promise<void> {
    return deleteAgentSchedules(this.#parts, agentId, putAside);
  }

  async orphanAgentIds(agentIds: ReadonlySet<string>): Promise<readonly string[]> {
    const named = this.#parts.store.access(async (file) => {
      const { schedules, runs } = await file.read();
      return [...[...schedules, ...runs].map(({ agentId }) => agentId), ...(await file.archive.agentIds())];
    });
    const ids = await named.catch(() => []); // a damaged state is told of elsewhere, and must not hide the outputs
    return [...new Set(ids)].filter((id) => !agentIds.has(id));
  }

  /** Whose task a schedule is, and whose account data can be in it; undefined when there is none. */
  async ownersOf(scheduleId: string): Promise<({ readonly schedule: ScheduleSchema } & Planner) | undefined> {
    const state = await this.#parts.store.access((file) => file.read());
    const schedule = state.schedules.find(({ id }) => id === scheduleId);
    return schedule && { schedule, ...plannerOf(state, scheduleId) };
  }

  /** What agents have planned for this one, and is still to come. */
  async plannedFor(agentId: string): Promise<readonly ScheduleSchema[]> {
    const state = await this.#parts.store.access((file) => file.read());
    return state.schedules.filter(
      (schedule) =>
        schedule.agentId === agentId &&
        schedule.state === 'enabled' &&
        plannerOf(state, schedule.id).agentId !== undefined,
    );
  }

  /** The accounts whose data can be in the tasks of all schedules, or of one. */
  async connectionSources(scheduleId?: string): Promise<ConnectionBindingsSchema> {
    const { planners = {} } = await this.#parts.store.access((file) => file.read());
    const shown = Object.entries(planners).filter(([id]) => scheduleId === undefined || id === scheduleId);
    return shown.map(([, planner]) => planner.connectionSources).reduce(mergeConnectionSources, []);
  }

  async hasRun(scheduleId: string, executionId: string): Promise<boolean> {
    const state = await this.#parts.store.access((file) => file.read()).catch(() => undefined);
    const isIt = (run: Run) => isRunning(run) && run.scheduleId === scheduleId && run.executionId === executionId;
    return state?.runs.some(isIt) ?? false;
  }
}
