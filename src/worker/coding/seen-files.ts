import { stat } from 'node:fs/promises';

/** Which files the agent has seen, and how they were then: whoever works in the project beside it loses nothing. */
export class SeenFiles {
  readonly #versions = new Map<string, string>();

  async see(path: string): Promise<void> {
    const version = await versionOf(path);
    if (version) this.#versions.set(path, version);
  }

  /** Whether somebody else has changed the file since. */
  async isStale(path: string): Promise<boolean> {
    const seen = this.#versions.get(path);
    const version = seen && (await versionOf(path));
    return version !== undefined && version !== seen;
  }
}

const versionOf = (path: string): Promise<string | undefined> =>
  stat(path).then(
    ({ mtimeMs, size }) => `${mtimeMs} ${size}`,
    () => undefined, // there is nothing to lose
  );
