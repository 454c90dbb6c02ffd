import { join, resolve } from 'node:path';
import {
  DefaultResourceLoader,
  type ExtensionFactory,
  type LoadedExtensions,
  type SettingsManager,
  type Skill,
} from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { useCodingPackage } from '../../formats/coding-packages.js';
import { extensionModule, findPluginResources } from '../../formats/plugin-resources.js';
import { agentSkills } from '../prompt/agent-skills.js';
import { extensionAt, loadPlugins } from '../prompt/plugins.js';
import type { Observe } from '../prompt/resource-loader.js';
import { codingPrompt } from './coding-prompt.js';

export interface CodingParts {
  /** The project. */
  readonly cwd: string;
  /** The runtime's own folder for this agent, apart from the user's. */
  readonly agentDir: string;
  readonly settings: SettingsManager;
  readonly extensions: readonly ExtensionFactory[];
  /** What the session has to do without. It grows while the extensions load. */
  readonly notices: readonly string[];
  /** Ends what takes long. */
  readonly signal: AbortSignal | undefined;
}

export interface Watching {
  readonly observe?: Observe;
  /** Loaded last, so that they see what goes out. */
  readonly observers: readonly ExtensionFactory[];
}

/** What a session in a project is told: all that the project has for agents, and what this agent has of its own. */
export async function createCodingLoader(
  context: AgentContext,
  coding: CodingParts,
  { observe, observers }: Watching,
): Promise<DefaultResourceLoader> {
  const { cwd, agentDir, settings } = coding;
  const faults = settings.drainErrors().map(({ message }) => message);
  if (faults.length > 0) throw new Error(`Pi settings could not load: ${faults.join('; ')}`);

  const packages = await loadPlugins(await installed(coding, context));
  const own = agentSkills(context);
  const instructions = context.resources['AGENTS.md'];
  const late = () =>
    loader.getExtensions().errors.map(({ path, error }) => `The extension ${path} was left out. ${error}`);
  const loader = new DefaultResourceLoader({
    cwd,
    agentDir,
    settingsManager: settings,
    skills: ({ skills, diagnostics }) => {
      const all = [...own, ...skills, ...packages.skills.skills];
      const isFirst = ({ name }: Skill, index: number) => all.findIndex((skill) => skill.name === name) === index;
      return { skills: all.filter(isFirst), diagnostics: [...diagnostics, ...packages.skills.diagnostics] };
    },
    contextFiles: (found) =>
      instructions === undefined ? found : [...found, { path: join(context.cwd, 'AGENTS.md'), content: instructions }],
    systemPrompt: (base, tools) =>
      `${base}\n\n${codingPrompt(new Set(tools.map(({ name }) => name)), context, [...coding.notices, ...late()])}`,
    extensionFactories: [
      ...coding.extensions,
      ...packages.extensions,
      ...(await ownExtensions(coding)).map(extensionAt),
      ...observers,
    ],
  });
  await loader.reload();
  const { skills, diagnostics } = loader.getSkills();
  observe?.('runtime', { skills: skills.map(({ name, filePath }) => ({ name, path: filePath })), diagnostics });
  const errors = loader.getExtensions().errors.filter(({ isLate }) => !isLate);
  if (errors.length > 0) throw notLoaded(errors);
  return loader;
}

const notLoaded = (errors: LoadedExtensions['errors']): Error =>
  new Error(`Pi extensions could not load: ${errors.map(({ path, error }) => `${path}: ${error}`).join('; ')}`);

/** One after the other: each installation may take all that the computer has. */
async function installed({ cwd, settings, signal }: CodingParts, context: AgentContext): Promise<string[]> {
  const folders: string[] = [];
  for (const source of settings.get().packages ?? []) {
    const folder = useCodingPackage(context.cwd, cwd, source, signal).catch((error) => {
      throw notLoaded([{ path: source, error: error.message }]);
    });
    folders.push(await folder);
  }
  return folders;
}

/** The modules in the project's folder for extensions, and those that the settings name. */
async function ownExtensions({ cwd, settings }: CodingParts): Promise<string[]> {
  const { extensions } = await findPluginResources(join(cwd, '.pi'));
  const named = (settings.get().extensions ?? []).map(
    async (path) => (await extensionModule(resolve(cwd, path))) ?? path,
  );
  return [...extensions, ...(await Promise.all(named))];
}
