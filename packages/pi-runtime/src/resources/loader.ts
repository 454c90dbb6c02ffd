import { join, resolve } from 'node:path';
import { type ExtensionFactory, ExtensionRunner } from '../extensions/runner.js';
import type { Tool } from '../types.js';
import { type ContextFile, findContextFiles } from './context-files.js';
import { SettingsManager } from './settings.js';
import { findSkills, type LoadedSkills } from './skills.js';
import { buildSystemPrompt, DEFAULT_SYSTEM_PROMPT } from './system-prompt.js';

export interface ResourceLoaderOptions {
  readonly cwd: string;
  /** The user's own folder: "skills" and "AGENTS.md" in it hold for every session. */
  readonly agentDir: string;
  readonly settingsManager?: SettingsManager;
  /** Look for skills and context files on disk. Otherwise only the hooks below give any. */
  readonly discover?: boolean;
  readonly extensionFactories?: readonly ExtensionFactory[];
  /** Each hook is given what was found and returns what the session gets. */
  readonly skills?: (found: LoadedSkills) => LoadedSkills;
  readonly contextFiles?: (found: readonly ContextFile[]) => readonly ContextFile[];
  readonly systemPrompt?: (base: string, tools: readonly Tool[]) => string;
}

export interface LoadedExtensions {
  readonly runner: ExtensionRunner;
  readonly errors: readonly ExtensionError[];
}

interface ExtensionError {
  readonly path: string;
  readonly error: string;
  /** The extension may still finish loading, for a later session. */
  readonly isLate?: true;
}

/** What a session is made of beside its model and its tools. */
export interface ResourceLoader {
  reload(): Promise<void>;
  getExtensions(): LoadedExtensions;
  getSkills(): LoadedSkills;
  getContextFiles(): readonly ContextFile[];
  /** The whole text for a session with these tools. */
  getSystemPrompt(tools: readonly Tool[]): string;
}

/** Everything is empty until the first `reload`. */
export class DefaultResourceLoader implements ResourceLoader {
  readonly settingsManager: SettingsManager;
  private extensions: LoadedExtensions = { runner: new ExtensionRunner(), errors: [] };
  private skills: LoadedSkills = { skills: [], diagnostics: [] };
  private contextFiles: readonly ContextFile[] = [];

  constructor(private readonly options: ResourceLoaderOptions) {
    this.settingsManager = options.settingsManager ?? SettingsManager.inMemory();
  }

  async reload(): Promise<void> {
    const { cwd, agentDir, discover = true } = this.options;
    const skills = discover ? await findSkills(this.skillSources()) : { skills: [], diagnostics: [] };
    const contextFiles = discover ? await findContextFiles(cwd, agentDir) : [];
    this.skills = this.options.skills?.(skills) ?? skills;
    this.contextFiles = this.options.contextFiles?.(contextFiles) ?? contextFiles;
    this.extensions = await loadExtensions(this.options.extensionFactories ?? []);
  }

  getExtensions(): LoadedExtensions {
    return this.extensions;
  }

  getSkills(): LoadedSkills {
    return this.skills;
  }

  getContextFiles(): readonly ContextFile[] {
    return this.contextFiles;
  }

  getSystemPrompt(tools: readonly Tool[]): string {
    const { cwd, systemPrompt } = this.options;
    const base = systemPrompt?.(DEFAULT_SYSTEM_PROMPT, tools) ?? DEFAULT_SYSTEM_PROMPT;
    return buildSystemPrompt({ base, cwd, tools, contextFiles: this.contextFiles, skills: this.skills.skills });
  }

  private skillSources() {
    const { cwd, agentDir } = this.options;
    return [
      { path: join(cwd, '.pi', 'skills'), scope: 'project' as const },
      ...(this.settingsManager.get().skills ?? []).map((path) => ({
        path: resolve(cwd, path),
        scope: 'user' as const,
      })),
      { path: join(agentDir, 'skills'), scope: 'user' as const },
    ];
  }
}

/** An extension that fails leaves nothing behind and does not keep the others from loading. */
async function loadExtensions(factories: readonly ExtensionFactory[]): Promise<LoadedExtensions> {
  const runner = new ExtensionRunner();
  const errors: ExtensionError[] = [];
  for (const [index, factory] of factories.entries()) {
    const path = factory.name || `extension ${index + 1}`;
    try {
      const outcome = await runner.load(path, factory);
      if (outcome === 'late') errors.push({ path, error: 'It did not finish loading.', isLate: true });
    } catch (error) {
      errors.push({ path, error: error instanceof Error ? error.message : String(error) });
    }
  }
  return { runner, errors };
}
