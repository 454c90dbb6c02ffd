import { randomUUID } from 'node:crypto';
import { readdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { PI_PACKAGE, PI_VERSION } from '@ulmira/pi-runtime/version';
import {
  type RuntimeSelection,
  RuntimeState,
  type RuntimeStatus,
  RuntimeVersion,
} from '../../contracts/models/runtime-update.js';
import { atomicFile, moveOver, sweepStaged } from '../../kernel/atomic-file.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { removeTree } from '../../kernel/remove-tree.js';
import { textFile } from '../../kernel/text-file.js';
import { compareVersions } from './compare-versions.js';
import type { RuntimeBackend } from './runtime-backend.js';

const STAGING = 'staging-';
const BUSY = 'A runtime operation is already in progress.';

const versionOf = (selection: RuntimeSelection): string => (selection === 'bundled' ? PI_VERSION : selection);

/**
 * The versions of the agent runtime that the user has installed beside the one that comes with the application. A choice
 * counts from the next start on, so that no start mixes versions.
 */
export class PiRuntimeUpdates {
  readonly #closing = new AbortController();
  #state: RuntimeState = { next: 'bundled', previous: null };
  #current: RuntimeSelection = 'bundled';
  #latest: RuntimeVersion | null = null;
  #phase: RuntimeStatus['phase'] = 'idle';
  #message = '';
  #isBusy = false;
  #installing: Promise<void> | undefined;

  constructor(
    private readonly root: string,
    private readonly backend: RuntimeBackend,
  ) {}

  /** Settles what this start runs with. Whatever has become of the saved choice, the application's own runtime works. */
  async load(): Promise<void> {
    try {
      await this.#sweep();
      const text = await textFile(this.#statePath);
      if (text === null) return;
      this.#state = RuntimeState.parse(JSON.parse(text));
      const { next } = this.#state;
      if (next !== 'bundled') await this.#probe(this.#folderOf(next), next);
      this.#current = next;
    } catch (error) {
      console.error('The saved agent runtime cannot be used:', error);
      this.#tell(
        'failed',
        'Saved runtime could not be validated. Using the bundled runtime; restore or reinstall before restarting.',
      );
    }
  }

  /** Undefined for the runtime of the application. */
  executionRoot(): string | undefined {
    return this.#current === 'bundled' ? undefined : this.#folderOf(this.#current);
  }

  executionVersion(): string {
    return versionOf(this.#current);
  }

  status(): RuntimeStatus {
    const { next, previous } = this.#state;
    return {
      bundled: PI_VERSION,
      current: versionOf(this.#current),
      next: versionOf(next),
      previous: previous && versionOf(previous),
      latest: this.#latest,
      updateAvailable: this.#latest !== null && compareVersions(this.#latest, versionOf(next)) > 0,
      restartRequired: this.#current !== next,
      phase: this.#phase,
      message: this.#message,
    };
  }

  /** Looks for a newer release. That it found none is told by the status, not thrown. */
  check(): Promise<RuntimeStatus> {
    return this.#alone(async () => {
      this.#phase = 'checking';
      this.#latest = null;
      try {
        const { data } = RuntimeVersion.safeParse(await this.backend.latest(this.#closing.signal));
        if (data === undefined) throw new Error(OUT_OF_RANGE);
        this.#latest = data;
        this.#tell('idle', '');
      } catch (error) {
        this.#tell('failed', (error instanceof Error && error.message) || 'Could not check Pi updates.');
      }
      return this.status();
    });
  }

  /** Answers at once; the status tells how it goes on. */
  async install(version: RuntimeVersion): Promise<RuntimeStatus> {
    if (this.#isBusy) throw new Error(BUSY);
    if (version !== this.#latest) throw new Error('Check for updates first, then install the reported version.');
    this.#tell('installing', 'Installing Pi. Current executions keep their runtime.');
    this.#installing = this.#alone(() => this.#install(version));
    return this.status();
  }

  restore(target: 'bundled' | 'previous'): Promise<RuntimeStatus> {
    return this.#alone(async () => {
      const selection = target === 'bundled' ? target : this.#state.previous;
      if (selection === null) throw new Error('No previous runtime is available.');
      if (selection !== 'bundled') await this.#probe(this.#folderOf(selection), selection);
      await this.#select(selection);
      this.#tell('ready', 'Runtime selection saved. Quit and reopen the app to apply it.');
      return this.status();
    });
  }

  /** Stops an installation. What it has chosen by then stays chosen. */
  async close(): Promise<void> {
    this.#closing.abort();
    await this.#installing;
  }

  async #install(version: RuntimeVersion): Promise<void> {
    try {
      const isInstalled = await this.#probe(this.#folderOf(version), version).then(
        () => true,
        () => false,
      );
      if (!isInstalled) await this.#fetch(version);
      await this.#select(version);
      this.#tell('ready', 'Pi is ready. Quit and reopen the app to apply it after your Agents finish.');
    } catch (error) {
      console.error(`The agent runtime ${version} could not be installed:`, error);
      this.#tell(
        'failed',
        'Pi installation or validation failed. The previous selection is unchanged. Check network access and retry.',
      );
    }
  }

  async #fetch(version: RuntimeVersion): Promise<void> {
    const staging = join(this.root, STAGING + randomUUID());
    await makeFolder(staging);
    try {
      await this.#fill(staging, version);
      if (version === this.#current) throw new Error(`${version} is in use.`);
      const folder = this.#folderOf(version);
      await makeFolder(dirname(folder));
      await removeTree(folder);
      await moveOver(staging, folder, 30_000);
    } finally {
      await removeTree(staging).catch(() => {}); // the next start removes it
    }
  }

  async #fill(staging: string, version: RuntimeVersion): Promise<void> {
    const manifest = { private: true, dependencies: { [PI_PACKAGE.name]: version } };
    await writeFile(join(staging, 'package.json'), JSON.stringify(manifest));
    await this.backend.install(staging, this.#closing.signal);
    this.#phase = 'validating';
    await this.#probe(staging, version);
  }

  async #select(selection: RuntimeSelection): Promise<void> {
    const { next, previous } = this.#state;
    const state: RuntimeState = { next: selection, previous: next === selection ? previous : next };
    await makeFolder(this.root);
    await atomicFile(this.#statePath, JSON.stringify(state));
    this.#state = state;
  }

  /** What an installation has left that was killed. */
  async #sweep(): Promise<void> {
    await sweepStaged(this.#statePath);
    const names = await readdir(this.root).catch(() => []);
    for (const name of names) if (name.startsWith(STAGING)) await removeTree(join(this.root, name));
  }

  #probe(root: string, version: string): Promise<void> {
    return this.backend.probe(root, version, this.#closing.signal);
  }

  async #alone<Result>(work: () => Promise<Result>): Promise<Result> {
    if (this.#isBusy) throw new Error(BUSY);
    this.#isBusy = true;
    try {
      return await work();
    } finally {
      this.#isBusy = false;
    }
  }

  #tell(phase: RuntimeStatus['phase'], message: string): void {
    this.#phase = phase;
    this.#message = message;
  }

  #folderOf(version: RuntimeVersion): string {
    return join(this.root, 'versions', version);
  }

  get #statePath(): string {
    return join(this.root, 'selection.json');
  }
}

const OUT_OF_RANGE =
  "The latest Pi release is outside this app's supported range (1.x, at least 1.4.0). Update the app first.";
