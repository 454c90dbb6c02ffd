import { dirname, resolve } from 'node:path';
import { z } from 'zod';
import { Refusal } from '../contracts/operation.js';
import {
  defaultSettings,
  migrateSettings,
  SettingsPatchSchema,
  SettingsSchema,
} from '../contracts/settings/settings.js';
import { JsonStore } from '../kernel/json-store.js';
import { outputRoot } from '../kernel/output-root.js';
import { definedFields } from '../kernel/records.js';
import { outputAfterMove, settingsInPlace } from './moved-settings.js';
import { WorkspaceHold } from './workspace-hold.js';

/** Owns the settings file. Everybody reads the settings from memory, which holds only what was saved. */
export class SettingsStore {
  #current: SettingsSchema = defaultSettings;
  readonly #file: JsonStore<SettingsSchema>;
  readonly #dataDirectory: string;
  /** Whether anybody can work in the workspace folder at the moment. */
  readonly hold = new WorkspaceHold(() => this.selectedWorkspace());

  /** `publish` hears of every saved change, in order. */
  constructor(
    path: string,
    private readonly publish: (settings: SettingsSchema) => void = () => {},
  ) {
    this.#dataDirectory = dirname(resolve(path));
    this.#file = new JsonStore({
      path,
      schema: z.preprocess(migrateSettings, SettingsSchema),
      initial: () => this.#current,
      indent: 2,
      finalNewline: true,
    });
  }

  /** Call once, before anything reads settings. A file that cannot be read is refused and stays as it is. */
  async load(): Promise<void> {
    this.#current = await this.#file.read();
    const moved = await settingsInPlace(this.#current, this.#dataDirectory);
    // Saved at once: what tells where the directory was before does not last.
    if (moved !== this.#current) this.#current = await this.#file.update(() => moved);
  }

  get(): SettingsSchema {
    return { ...this.#current };
  }

  dataDirectory(): string {
    return this.#dataDirectory;
  }

  /** The folder in which the agents work, whether or not it is there. */
  selectedWorkspace({ workspaceDirectory }: SettingsSchema = this.#current): string {
    return workspaceDirectory || this.#dataDirectory;
  }

  /** `selectedWorkspace` for work. Throws while the folder is away, so that nobody takes it for an empty one. */
  workspace(): string {
    this.hold.require();
    return this.selectedWorkspace();
  }

  /** Where the outputs of the workspace are. */
  outputPlace() {
    return { workspace: this.workspace(), configured: this.#current.outputDirectory };
  }

  /**
   * Starts when every earlier update has ended. A patch that builds on the current settings is a function of them.
   * `beforeCommit` sees what would be saved and refuses by throwing.
   */
  async update(
    patch: SettingsPatchSchema | ((current: SettingsSchema) => SettingsPatchSchema),
    beforeCommit?: (next: SettingsSchema) => void | Promise<void>,
  ): Promise<SettingsSchema> {
    const saved = await this.#file.update(async (current) => {
      const asked = SettingsPatchSchema.parse(typeof patch === 'function' ? patch(current) : patch);
      const { desktop = {}, kivo = {}, ...fields } = asked;
      const next = SettingsSchema.parse({
        ...current,
        ...definedFields(fields),
        desktop: { ...current.desktop, ...definedFields(desktop) },
        kivo: { ...current.kivo, ...definedFields(kivo) },
      });
      if (!('outputDirectory' in fields)) {
        const [from, to] = [this.selectedWorkspace(current), this.selectedWorkspace(next)];
        if (from !== to) next.outputDirectory = outputAfterMove(next.outputDirectory, from, to);
      }
      const folders = ['workspaceDirectory', 'outputDirectory'].filter((name) => name in fields);
      if (folders.length > 0) {
        const place = { workspace: this.selectedWorkspace(next), configured: next.outputDirectory };
        // The output folder of before may be what keeps the user from another workspace.
        const concerned = next.outputDirectory ? [...new Set([...folders, 'outputDirectory'])] : folders;
        await outputRoot({ dataDirectory: this.#dataDirectory, ...place }).catch((error) =>
          sendToSettings(error, concerned),
        );
      }
      await beforeCommit?.(next);
      return next;
    });
    // The next update begins with a look at the file, so this runs before it can end: the order of changes holds.
    this.#current = saved;
    try {
      this.publish({ ...saved });
    } catch {
      // the change is saved, whatever a listener makes of it
    }
    return { ...saved };
  }
}

/** Whoever reads of a refused folder has to look at these settings, not at the outputs. */
function sendToSettings(error: unknown, fields: readonly string[]): never {
  if (!(error instanceof Refusal)) throw error;
  const nextActions = [{ type: 'operation' as const, value: 'settings.get' }];
  throw new Refusal(error.code, error.detail, fields, { ...error.amend, nextActions });
}
