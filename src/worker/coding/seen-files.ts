import { stat } from 'node:fs/promises';

/** Which files the agent has seen, and how they were then: whoever works in the project beside it loses nothing. */
export class SeenFiles {
  readonly #versions = new Map<string, string>();

  async see(path: string): Promise<void> {
    const version = await versionOf(path);
    if (version) this.#versions.set(path, version);
  }

  /** Whether there is something in the file that the agent has not seen, or that somebody has changed since. */
  async isStale(path: string): Promise<boolean> {
    const version = await versionOf(path);
    return version !== undefined && version !== this.#versions.get(path);
  }
}

/** Undefined where there is nothing to lose. */
const versionOf = (path: string): Promise<string | undefined> =>
  stat(path).then(
    ({ mtimeMs, size }) => (size > 0 ? `${mtimeMs} ${size}` : undefined),
    () => undefined,
  );
