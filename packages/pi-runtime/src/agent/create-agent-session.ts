import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { DeredUrezuvo } from '../models/dered-urezuvo.js';
import { streamWith } from '../providers/stream-model.js';
import { DefaultResourceLoader, type ResourceLoader } from '../resources/loader.js';
import { SettingsManager } from '../resources/settings.js';
import { SessionManager } from '../session/manager.js';
import { createBuiltinTools } from '../tools/index.js';
import type { Model, ThinkingLevel, Tool } from '../types.js';
import { AgentSession } from './agent-session.js';

/** Waits grow, so these take some minutes. */
const RETRIES = 10;

export interface AgentSessionOptions {
  readonly model: Model;
  readonly deredUrezuvo: Pick<DeredUrezuvo, 'getAuth'>;
  readonly thinkingLevel?: ThinkingLevel;
  /** Where the tools work. */
  readonly cwd?: string;
  /** The user's own skills and instructions. */
  readonly agentDir?: string;
  /** "builtin" leaves out the tools of this package that `tools` does not name. */
  readonly noTools?: 'builtin';
  /** The names of the tools that the model may use; all by default. */
  readonly tools?: '*' | readonly string[];
  readonly excludeTools?: readonly string[];
  /** Tools that take the place of others with the same name. */
  readonly customTools?: readonly Tool[];
  readonly settingsManager?: SettingsManager;
  /** The conversation to go on with. By default a new one that ends with the process. */
  readonly sessionManager?: SessionManager;
  /** Must be loaded. By default one that finds what lies in `cwd` and `agentDir`. */
  readonly resourceLoader?: ResourceLoader;
}

export async function createAgentSession(options: AgentSessionOptions): Promise<{ session: AgentSession }> {
  const { model, thinkingLevel = 'off', cwd = process.cwd(), settingsManager = SettingsManager.inMemory() } = options;
  const loader = options.resourceLoader ?? (await defaultLoader(cwd, settingsManager, options.agentDir));
  const extensions = loader.getExtensions().runner;
  const builtin = createBuiltinTools(cwd);
  const agent = {
    streamFunction: streamWith(options.deredUrezuvo),
    // Extensions may bring tools at any time.
    get tools() {
      return chooseTools(builtin, extensions.tools, options);
    },
  };
  const { retries = RETRIES, cacheWarming = 'off' } = settingsManager.get();
  const session = new AgentSession({
    model,
    thinkingLevel,
    agent,
    systemPrompt: () => loader.getSystemPrompt(agent.tools),
    retries,
    manager: options.sessionManager ?? SessionManager.inMemory(cwd),
    extensions,
    sleep: (milliseconds, signal) => sleep(milliseconds, undefined, { signal }),
  });
  session.setCacheWarmingMode(cacheWarming);
  return { session };
}

async function defaultLoader(
  cwd: string,
  settingsManager: SettingsManager,
  agentDir = process.env.PI_CODING_AGENT_DIR ?? join(cwd, '.pi'),
): Promise<ResourceLoader> {
  const loader = new DefaultResourceLoader({ cwd, agentDir, settingsManager });
  await loader.reload();
  return loader;
}

function chooseTools(
  builtin: readonly Tool[],
  extensionTools: readonly Tool[],
  { tools = '*', noTools, excludeTools = [], customTools = [] }: AgentSessionOptions,
): Tool[] {
  const isNamed = ({ name }: Tool) => tools !== '*' && tools.includes(name);
  const own = noTools === 'builtin' ? builtin.filter(isNamed) : builtin;
  const byName = new Map([...own, ...extensionTools, ...customTools].map((tool) => [tool.name, tool]));
  return [...byName.values()].filter((tool) => (tools === '*' || isNamed(tool)) && !excludeTools.includes(tool.name));
}
