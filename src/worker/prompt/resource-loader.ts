import { join } from 'node:path';
import { DefaultResourceLoader, type ExtensionFactory } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { agentSkills } from './agent-skills.js';
import { compactCompletedOutputToolCalls } from './completed-outputs.js';
import { loadPlugins } from './plugins.js';
import { withoutRepeatedBlocks } from './repeated-blocks.js';
import { createSystemPrompt } from './system-prompt.js';

/** Sees the body of every request to the model, and the head of every answer. */
export type Observe = (kind: 'request' | 'runtime', value: unknown) => void;

export interface RuravoLoaderOptions {
  readonly cwd: string;
  readonly agentDir: string;
  /** Runs that belong to no agent have none. */
  readonly context?: AgentContext;
  readonly observe?: Observe;
}

/**
 * What a session is told: the application's own prompt, and the agent's skills and instructions as they were when the
 * execution began. On the disk, only the plug-ins that the agent has selected are looked at.
 */
export async function createRuravoResourceLoader(options: RuravoLoaderOptions): Promise<DefaultResourceLoader> {
  const { cwd, agentDir, context, observe } = options;
  const own = context ? agentSkills(context) : [];
  const plugins = await loadPlugins(context?.sharedPiPackages ?? []);
  const skills = [...own, ...plugins.skills.skills.filter(({ name }) => own.every((skill) => skill.name !== name))];
  const instructions = context?.resources['AGENTS.md'];
  const loader = new DefaultResourceLoader({
    cwd,
    agentDir,
    discover: false,
    skills: () => ({ skills, diagnostics: plugins.skills.diagnostics }),
    contextFiles: () =>
      context && instructions !== undefined ? [{ path: join(context.cwd, 'AGENTS.md'), content: instructions }] : [],
    systemPrompt: (_base, tools) => createSystemPrompt(new Set(tools.map(({ name }) => name)), context),
    extensionFactories: [...(observe ? [requestObserver(observe)] : []), ...plugins.extensions],
  });
  await loader.reload();
  return loader;
}

const requestObserver =
  (observe: Observe): ExtensionFactory =>
  (session) => {
    session.on('context', ({ messages }) => ({
      messages: withoutRepeatedBlocks(compactCompletedOutputToolCalls(messages)),
    }));
    session.on('before_provider_request', ({ payload }) => observe('request', payload));
    session.on('after_provider_response', (response) => observe('runtime', response));
  };
