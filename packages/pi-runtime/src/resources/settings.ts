import { isRecord } from '../json.js';

export interface Settings {
  /** When a prompt cache is kept warm: never, while an answer streams, or between turns as well. */
  readonly cacheWarming?: 'off' | 'streaming' | 'idle';
  readonly showCacheMissNotices?: boolean;
  /** How often a failed provider request is repeated; 0 for never. */
  readonly retries?: number;
  readonly packages?: readonly string[];
  /** Files and folders to load beside those that are found by themselves. */
  readonly skills?: readonly string[];
  readonly extensions?: readonly string[];
}

export type SettingsScope = 'global' | 'project';

export interface SettingsStorage {
  /** Gives `change` the scope's JSON text while nobody else writes it; what it returns, if anything, is the new text. */
  withLock(scope: SettingsScope, change: (text: string | undefined) => string | undefined): void | Promise<void>;
}

const isPaths = (value: unknown) => Array.isArray(value) && value.every((entry) => typeof entry === 'string');

const ACCEPTED: { readonly [Name in keyof Required<Settings>]: (value: unknown) => boolean } = {
  cacheWarming: (value) => value === 'off' || value === 'streaming' || value === 'idle',
  showCacheMissNotices: (value) => typeof value === 'boolean',
  retries: (value) => Number.isInteger(value) && Number(value) >= 0,
  packages: isPaths,
  skills: isPaths,
  extensions: isPaths,
};

/** The settings of a session: the project's stand over the global ones, and lists hold the entries of both. */
export class SettingsManager {
  private readonly scopes: Record<SettingsScope, Settings> = { global: {}, project: {} };
  private errors: Error[] = [];

  private constructor(private readonly storage: SettingsStorage) {}

  static inMemory(settings: Settings = {}): SettingsManager {
    const texts: Partial<Record<SettingsScope, string>> = {};
    const manager = new SettingsManager({
      withLock: (scope, change) => {
        texts[scope] = change(texts[scope]) ?? texts[scope];
      },
    });
    manager.scopes.global = { ...settings };
    return manager;
  }

  /** A project that is not trusted has no say: its settings name code to load. */
  static async fromStorage(storage: SettingsStorage, options: { projectTrusted: boolean }): Promise<SettingsManager> {
    const manager = new SettingsManager(storage);
    for (const scope of options.projectTrusted ? (['global', 'project'] as const) : (['global'] as const)) {
      try {
        await storage.withLock(scope, (text) => {
          manager.load(scope, text);
          return undefined;
        });
      } catch (error) {
        manager.errors.push(new Error(`The ${scope} settings could not be read: ${String(error)}`, { cause: error }));
      }
    }
    return manager;
  }

  get(): Settings {
    const { global, project } = this.scopes;
    const both = (name: 'packages' | 'skills' | 'extensions') => [...(global[name] ?? []), ...(project[name] ?? [])];
    return {
      ...global,
      ...project,
      packages: both('packages'),
      skills: both('skills'),
      extensions: both('extensions'),
    };
  }

  /** Fields that this version does not know stay in the text. Throws when the storage refuses. */
  async update(scope: SettingsScope, changes: Settings): Promise<void> {
    await this.storage.withLock(scope, (text) => JSON.stringify({ ...parse(text), ...changes }, null, 2));
    this.scopes[scope] = { ...this.scopes[scope], ...changes };
  }

  /** What was wrong with the settings since the last call. The rest of them holds. */
  drainErrors(): Error[] {
    const errors = this.errors;
    this.errors = [];
    return errors;
  }

  private load(scope: SettingsScope, text: string | undefined): void {
    const accepted = Object.entries(parse(text)).filter(([name, value]) => {
      if (!Object.hasOwn(ACCEPTED, name)) return false;
      if (ACCEPTED[name as keyof Settings](value)) return true;
      this.errors.push(new Error(`The ${scope} settings hold no valid value for "${name}".`));
      return false;
    });
    this.scopes[scope] = Object.fromEntries(accepted);
  }
}

function parse(text: string | undefined): object {
  const value: unknown = JSON.parse(text?.trim() || '{}');
  if (!isRecord(value)) throw new Error('expected a JSON object.');
  return value;
}
