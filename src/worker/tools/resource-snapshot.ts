import { basename, dirname, join } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';

/**
 * The agent's instructions, skills and scripts as they were when the execution began. The file tools show them at their
 * places in the agent's folder, whatever the disk holds there by now.
 */
export class ResourceSnapshot {
  readonly #texts = new Map<string, string>();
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
      if (part !== undefined && !this.#texts.has(join(cwd, part))) this.#add(join(cwd, part), text);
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
