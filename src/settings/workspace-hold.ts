import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { Refusal } from '../contracts/operation.js';
import { lockFolder, type Unlock } from '../kernel/folder-lock.js';
import { makeFolder } from '../kernel/make-folder.js';
import { folderIdentity, isWorkspace, workspaceAway, workspaceInUse } from '../kernel/workspace-mark.js';

/** Makes the agents of a folder ready, and the first ones of a new workspace. */
export type PrepareWorkspace = (folder: string) => Promise<unknown>;

interface Held {
  readonly unlock: Unlock;
  /** The identity of what stood there at first. An empty folder in the place of a disk is another one. */
  readonly identity: string | undefined;
}

/**
 * Keeps the selected workspace folder for this application alone. Its disk can go and come back at any time: meanwhile
 * nobody works there, and nobody takes it for an empty one.
 */
export class WorkspaceHold {
  readonly #held = new Map<string, Held>();
  #prepare: PrepareWorkspace | undefined;
  #returning: Promise<void> | undefined;
  /** Why a folder that is there cannot be used. */
  #refusal: Refusal | undefined;

  /** `selected` gives the folder that the settings name. */
  constructor(private readonly selected: () => string) {}

  /**
   * Comes before all work. Only `own`, the data directory, may become a workspace by itself: every other folder was one
   * when the user chose it, and without it the application opens to let him choose again.
   */
  async open(own: string, prepare: PrepareWorkspace): Promise<void> {
    this.#prepare = prepare;
    const folder = this.selected();
    if (isWorkspace(folder) || folder === own) await this.#enter(folder);
  }

  /** Whether anybody can work in the selected folder. */
  isUsable(): boolean {
    return !this.#prepare || this.#stands(this.selected());
  }

  /** Throws while nobody can work in the selected folder. */
  require(): void {
    if (this.isUsable()) return;
    const folder = this.selected();
    void this.follow(); // whoever asks again, such as the schedules, finds it when it is back
    throw (isWorkspace(folder) && this.#refusal) || workspaceAway(folder);
  }

  /** Comes before every request: a folder that was away is used again as soon as it is back. */
  follow(): Promise<void> | undefined {
    const folder = this.selected();
    if (!this.#prepare || this.#stands(folder) || !(this.#held.has(folder) || isWorkspace(folder))) return undefined;
    this.#returning ??= this.#return(folder).finally(() => {
      this.#returning = undefined;
    });
    return this.#returning;
  }

  async #return(folder: string): Promise<void> {
    await this.#leave(folder);
    if (!isWorkspace(folder)) return;
    await this.#enter(folder).catch((error) => {
      console.error(`The workspace folder ${folder} is back and cannot be used:`, error);
      this.#refusal = error instanceof Refusal ? error : new Refusal('AGENT_STORAGE_FAILED', String(error));
    });
  }

  /** Makes a folder ready that the user has chosen, whatever is in it, be it the selected one that was away. */
  async choose(folder: string): Promise<void> {
    await this.#leave(folder);
    await this.#enter(folder);
    if (!this.#held.has(folder)) throw workspaceInUse(folder);
  }

  /** Gives back all that were chosen and are not selected. */
  async settle(): Promise<void> {
    for (const folder of [...this.#held.keys()]) if (folder !== this.selected()) await this.#leave(folder);
  }

  async close(): Promise<void> {
    this.#prepare = undefined;
    for (const folder of [...this.#held.keys()]) await this.#leave(folder);
  }

  async #enter(folder: string): Promise<void> {
    const state = join(folder, '.ruravo');
    await makeFolder(state);
    const unlock = (await lockFolder(state)) ?? (await this.#underOtherName(folder));
    this.#refusal = unlock ? undefined : workspaceInUse(folder);
    if (!unlock) return;
    this.#held.set(folder, { unlock, identity: folderIdentity(state) });
    try {
      await this.#prepare?.(folder);
    } catch (error) {
      await this.#leave(folder);
      throw error;
    }
  }

  /** The same folder can be reached by a link, too. */
  async #underOtherName(folder: string): Promise<Unlock | undefined> {
    const real = await realpath(folder);
    for (const [name, { unlock }] of this.#held) {
      if ((await realpath(name).catch(() => undefined)) === real) return unlock;
    }
    return undefined;
  }

  async #leave(folder: string): Promise<void> {
    const held = this.#held.get(folder);
    this.#held.delete(folder);
    if (![...this.#held.values()].some(({ unlock }) => unlock === held?.unlock)) await held?.unlock();
  }

  #stands(folder: string): boolean {
    const held = this.#held.get(folder);
    if (!held) return false;
    // Some network drives give folders new numbers now and then. And a registry can be missing where all the rest is there.
    return held.identity === folderIdentity(join(folder, '.ruravo')) || isWorkspace(folder);
  }
}
