import { type Claim, claimDueRuns, nextDue } from './due-runs.js';
import { endRuns, interrupted, outdated, outdatedRuns, publishRun } from './run-endings.js';
import { executeRun } from './run-execution.js';
import type { ScheduleFile } from './schedule-file.js';
import { keyOf } from './schedule-store.js';
import type { ServiceParts } from './service-parts.js';
import { isRunning } from './state.js';

const TICK_MS = 1_000;

/** A state in which nothing is to be done before an instant. */
interface Rest {
  readonly file: ScheduleFile;
  readonly stamp: string | undefined;
  readonly since: number;
  readonly until: number;
}

/** Starts what is due. It looks at the clock every second instead of sleeping until then, for the computer may sleep too. */
export class ScheduleLoop {
  /** For each workspace that was looked at: the ended runs without published files, which get another chance. */
  readonly #unpublished = new Map<string, string[]>();
  #rest: Rest | undefined;
  #timer: NodeJS.Timeout | undefined;
  #isLooking = false;
  #isStopped = false;
  #trouble = '';

  constructor(private readonly parts: ServiceParts) {}

  start(): void {
    if (this.#timer) return;
    this.#timer = setInterval(() => void this.#tick(), TICK_MS).unref();
    void this.#tick();
  }

  /** Resolves when every run has ended and its end is saved. */
  async close(): Promise<void> {
    const { store, active } = this.parts;
    this.#isStopped = true;
    clearInterval(this.#timer);
    await store.settled();
    await active.stopAll();
    await store.settled();
  }

  async #tick(): Promise<void> {
    if (this.#isLooking) return;
    this.#isLooking = true;
    let trouble = '';
    try {
      await this.#look();
    } catch (error) {
      trouble = String(error);
      if (trouble !== this.#trouble) console.error('No schedule can start:', error);
    }
    this.#trouble = trouble; // told once, and not every second
    this.#isLooking = false;
  }

  /** All that most seconds cost. */
  async #isResting(file: ScheduleFile): Promise<boolean> {
    const rest = this.#rest;
    const now = Date.now();
    if (rest?.file !== file || now < rest.since || now >= rest.until) return false;
    return (await file.stamp()) === rest.stamp;
  }

  async #look(): Promise<void> {
    const { store, active } = this.parts;
    const look: Promise<void> = store.access(async (file) => {
      if (this.#isStopped || (await this.#isResting(file))) return;
      const { workspace } = file;
      await this.#settle(file);
      for (const claim of await this.#claim(file)) {
        // The run takes its place at once, but its own tasks can only come after this look.
        active.begin(keyOf(workspace, claim.schedule.id), (signal) =>
          look.then(() => executeRun(this.parts, { ...claim, workspace }, signal)),
        );
      }
    });
    await look;
  }

  /** Gives the runs that begin now. They are saved already, so none can begin twice. */
  async #claim(file: ScheduleFile): Promise<readonly Claim[]> {
    const { work, active, deleting } = this.parts;
    const keyed = (scheduleId: string) => keyOf(file.workspace, scheduleId);
    const stamp = await file.stamp();
    const before = await file.read();
    const { state, claims } = await claimDueRuns(before, {
      isTaken: (id) => active.has(keyed(id)) || deleting.has(keyed(id)),
      canSchedule: (agentId) => work.canSchedule(agentId),
      isAgentBusy: (agentId) => work.isAgentBusy(agentId),
    });
    if (state === before) {
      const isSettled = this.#unpublished.get(file.workspace)?.length === 0;
      this.#rest = { file, stamp, since: Date.now(), until: isSettled ? nextDue(state) : 0 };
      return [];
    }
    if (this.#isStopped) return [];
    await file.revise(() => state);
    return claims;
  }

  /** Ends what nobody will go on with. */
  async #settle(file: ScheduleFile): Promise<void> {
    const { work } = this.parts;
    let unpublished = this.#unpublished.get(file.workspace);
    if (!unpublished) {
      const { runs } = await file.revise((state) => state); // with runs that belong into the archive, it moves them
      await endRuns({ file, work }, runs.filter(isRunning), interrupted);
      unpublished = runs.filter((run) => !isRunning(run) && run.publication !== 'saved').map(({ id }) => id);
      this.#unpublished.set(file.workspace, unpublished);
    }
    const state = await file.read();
    await endRuns({ file, work }, outdatedRuns(state), () => outdated);

    const id = unpublished.shift(); // one at a time, for others wait for the file
    const run = state.runs.find((candidate) => candidate.id === id);
    if (run) await publishRun(file, work, run);
  }
}
