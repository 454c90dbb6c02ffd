import { basename, dirname, join } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { textFile } from '../../kernel/text-file.js';

/**
 * The agent's instructions, skills and scripts as they were when the execution began, with the changes that the agent
 * itself has made since. The file tools show them at their places in the agent's folder, whatever the disk holds there
 * by now.
 */
export class ResourceSnapshot {
  readonly #texts = new Map<string, string>();
  /** Where parts of skills are shown a second time. */
  readonly #parts = new Map<string, string>();
  /** Names in each folder that a resource lies in or below. */
  readonly #folders = new Map<string, Set<string>>();

  constructor({ cwd, resources, resourceDirectory }: Pick<AgentContext, 'cwd' | 'resources' | 'resourceDirectory'>) {
    const files = Object.entries(resources);
    for (const folder of resourceDirectory === undefined ? [cwd] : [cwd, resourceDirectory]) {
      for (const [path, text] of files) this.#add(join(folder, path), text);
    }
    // A large skill names its parts as if it lay at the top of the agent's folder.
    for (const [path, text] of files) {
      const [, part] = /^skills\/[^/]+\/([sc]\/.+)$/s.exec(path) ?? [];
      if (part === undefined || this.#texts.has(join(cwd, part))) continue;
      this.#add(join(cwd, part), text);
      this.#parts.set(join(cwd, path), join(cwd, part));
    }
  }

  /** Shows what the agent has just made of a file, where the old text would hide it. */
  async renew(path: string): Promise<void> {
    if (!this.#texts.has(path)) return;
    const text = await textFile(path);
    for (const place of [path, this.#parts.get(path) ?? path]) {
      if (text === null) this.#texts.delete(place);
      else this.#texts.set(place, text);
    }
  }

  textOf(path: string): string | undefined {
    return this.#texts.get(path);
  }

  /** Undefined when no resource lies below. */
  namesIn(folder: string): ReadonlySet<string> | undefined {
    return this.#folders.get(folder);
  }

  #add(path: string, text: string): void {
    this.#texts.set(path, text);
    for (let place = path, folder = dirname(path); place !== folder; place = folder, folder = dirname(folder)) {
      const names = this.#folders.get(folder) ?? new Set();
      if (names.has(basename(place))) return;
      this.#folders.set(folder, names.add(basename(place)));
    }
  }
}
