import { join } from 'node:path';
import { AgentIdSchema } from '../contracts/agents/agent.js';
import { UuidSchema } from '../contracts/identifiers.js';
import { JsonStore, StoredFileError } from '../kernel/json-store.js';
import { confinedPath } from '../kernel/managed-path.js';
import { fileStamp } from '../kernel/regular-file.js';
import { refused } from './refusals.js';
import { RunArchive } from './run-archive.js';
import { type Run, type State, StateSchema } from './state.js';

const MAX_RUNS = 300;
const KEPT_RUNS = 100;
/** A file from before there was an archive may hold every run since the first day. */
const MAX_BYTES = 2 ** 28;

/** What a workspace keeps of its schedules. */
export class ScheduleFile {
  readonly archive = new RunArchive((path, makeFolders = false) => this.#locate(path, makeFolders));
  readonly #path: string;
  readonly #store: JsonStore<State>;

  constructor(readonly workspace: string) {
    this.#path = join(workspace, '.ruravo', 'schedules', 'state.json');
    this.#store = new JsonStore<State>({
      path: this.#path,
      schema: StateSchema,
      initial: () => ({ version: 1, schedules: [], runs: [] }),
      maxBytes: MAX_BYTES,
    });
  }

  /** Changes with every change of the state. */
  stamp(): Promise<string | undefined> {
    return fileStamp(this.#path);
  }

  /** The state, shared and frozen. */
  async read(): Promise<State> {
    await this.#locate('state.json', true);
    return this.#store.read().catch(explainDamage);
  }

  /** Writes nothing when `change` gives the same state back. */
  async revise(change: (state: State) => State): Promise<State> {
    await this.#locate('state.json', true);
    const revise = async (state: State) => {
      const next = change(state);
      return next.runs.length > MAX_RUNS ? this.#relieved(next) : next;
    };
    return this.#store.revise(revise).catch(explainDamage);
  }

  /** Moves all but the latest ended runs into the archive. */
  async #relieved(state: State): Promise<State> {
    const leaving = new Set(state.runs.filter(canLeave).slice(0, -KEPT_RUNS));
    await this.archive.add([...leaving], new Set(state.runs.map(({ id }) => id)));
    return { ...state, runs: state.runs.filter((run) => !leaving.has(run)) };
  }

  #locate(path: string, makeFolders: boolean): Promise<string> {
    const segments = ['.ruravo', 'schedules', ...path.split('/')];
    return confinedPath(this.workspace, segments, makeFolders, () =>
      refused('Schedule state cannot use symbolic links.'),
    );
  }
}

/** Whether the archive can take the run, whose ids become names of folders there. */
const canLeave = ({ status, agentId, scheduleId }: Run): boolean =>
  status !== 'running' && AgentIdSchema.safeParse(agentId).success && UuidSchema.safeParse(scheduleId).success;

function explainDamage(error: unknown): never {
  if (!(error instanceof StoredFileError) || error.code !== 'invalid') throw error;
  throw refused(`Invalid schedule state. ${error.reason}`).because(error);
}
