import { readdir } from 'node:fs/promises';
import { atomicFile } from '../kernel/atomic-file.js';
import { isMissing } from '../kernel/errors.js';
import { groupBy } from '../kernel/group.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { removeTree } from '../kernel/remove-tree.js';
import type { Run } from './state.js';

const FILE_RUNS = 100;
const MAX_BYTES = 2 ** 26;

const FOLDER = 'runs';
const folderOf = ({ agentId, scheduleId }: Pick<Run, 'agentId' | 'scheduleId'>): string =>
  `${FOLDER}/${agentId}/${scheduleId}`;

/**
 * Ended runs that are no longer in the state: a folder for each agent, in it one for each schedule, in it files that are
 * named after the number of runs before them. A file is written before its runs leave the state. As long as they are in
 * both, as after a crash, it does not count.
 */
export class RunArchive {
  /** `locate` gives the absolute path. */
  constructor(private readonly locate: (path: string, makeFolders?: boolean) => Promise<string>) {}

  /** `held` are the ids of all runs in the state. */
  async add(runs: readonly Run[], held: ReadonlySet<string>): Promise<void> {
    for (const [folder, own] of groupBy(runs, folderOf)) {
      const end = await this.#end(folder, held);
      for (let start = 0; start < own.length; start += FILE_RUNS) {
        const path = await this.locate(`${folder}/${end + start}.json`, true);
        await atomicFile(path, JSON.stringify(own.slice(start, start + FILE_RUNS)), { named: true });
      }
    }
  }

  /** The runs of a schedule after the `skipped` newest ones. */
  async *newestFirst(
    schedule: { readonly agentId: string; readonly id: string },
    skipped: number,
    held: ReadonlySet<string>,
  ): AsyncGenerator<Run> {
    const folder = folderOf({ agentId: schedule.agentId, scheduleId: schedule.id });
    let left = skipped;
    let end: number | undefined;
    for (const start of await this.#starts(folder)) {
      if (end !== undefined && end - start <= left) {
        left -= end - start;
      } else {
        const runs = await this.#read(folder, start);
        if (end === undefined && isHeld(runs, held)) continue;
        yield* runs.toReversed().slice(left);
        left = Math.max(0, left - runs.length);
      }
      end = start;
    }
  }

  async find(scheduleId: string, runId: string): Promise<Run | undefined> {
    for (const agentId of await this.agentIds()) {
      const folder = folderOf({ agentId, scheduleId });
      for (const start of await this.#starts(folder)) {
        const bytes = await this.#bytes(folder, start);
        const run = bytes.includes(runId) ? parsed(bytes).find(({ id }) => id === runId) : undefined;
        if (run) return run;
      }
    }
    return undefined;
  }

  agentIds(): Promise<string[]> {
    return this.#names(FOLDER);
  }

  async *runsOf(agentId: string): AsyncGenerator<Run> {
    for (const scheduleId of await this.#names(`${FOLDER}/${agentId}`)) {
      const folder = folderOf({ agentId, scheduleId });
      for (const start of await this.#starts(folder)) yield* await this.#read(folder, start);
    }
  }

  async remove(agentId: string): Promise<void> {
    await removeTree(await this.locate(`${FOLDER}/${agentId}`));
  }

  /** How many runs of a schedule are here. */
  async #end(folder: string, held: ReadonlySet<string>): Promise<number> {
    for (const start of await this.#starts(folder)) {
      const runs = await this.#read(folder, start);
      if (!isHeld(runs, held)) return start + runs.length;
    }
    return 0;
  }

  /** Where the files begin, the last one first. */
  async #starts(folder: string): Promise<number[]> {
    const starts = (await this.#names(folder)).map((name) => Number.parseInt(name, 10));
    return starts.sort((left, right) => right - left);
  }

  /** The names in a folder, without what file managers and crashes leave behind. */
  async #names(folder: string): Promise<string[]> {
    const names = await readdir(await this.locate(folder)).catch((error) => {
      if (isMissing(error)) return [];
      throw error;
    });
    return names.filter((name) => /^[A-Za-z0-9-]+(\.json)?$/.test(name));
  }

  async #read(folder: string, start: number): Promise<Run[]> {
    return parsed(await this.#bytes(folder, start));
  }

  async #bytes(folder: string, start: number): Promise<Buffer> {
    const file = await readRegularFile(await this.locate(`${folder}/${start}.json`), MAX_BYTES);
    return file?.bytes ?? Buffer.from('[]');
  }
}

const parsed = (bytes: Buffer): Run[] => JSON.parse(bytes.toString('utf8'));
const isHeld = ([first]: readonly Run[], held: ReadonlySet<string>): boolean => !first || held.has(first.id);
