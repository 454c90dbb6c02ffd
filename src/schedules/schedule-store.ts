import { SerialQueue } from '../kernel/serial-queue.js';
import { ScheduleFile } from './schedule-file.js';

/** The schedules of every workspace that was open. Tasks have them for themselves, one after the other. */
export class ScheduleStore {
  readonly #queue = new SerialQueue();
  readonly #files = new Map<string, ScheduleFile>();

  /** Gives the folder of the workspace that is open now. */
  constructor(readonly workspace: () => string) {}

  access<Result>(task: (file: ScheduleFile) => Promise<Result>, workspace = this.workspace()): Promise<Result> {
    const file = this.#files.get(workspace) ?? new ScheduleFile(workspace);
    this.#files.set(workspace, file);
    return this.#queue.run(() => task(file));
  }

  /** Resolves when every task so far has ended. */
  settled(): Promise<void> {
    return this.#queue.settled();
  }
}

/** Schedules of two workspaces may have the same id. */
export const keyOf = (workspace: string, scheduleId: string): string => `${workspace}:${scheduleId}`;
