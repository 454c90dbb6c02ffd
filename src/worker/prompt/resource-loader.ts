import { join } from 'node:path';
import { createCodemodeExtension, DefaultResourceLoader, type ExtensionFactory } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { bashAvailability } from '../../formats/bash-availability.js';
import type { PiCoding } from '../coding/pi-coding.js';
import type { KnownAddresses } from '../known-addresses.js';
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
  readonly coding?: PiCoding;
  /** What the tools of plug-ins may open. */
  readonly addresses?: KnownAddresses;
  readonly observe?: Observe;
}

/**
 * What a session is told: the application's own prompt, and the agent's skills and instructions as they were when the
 * execution began. On the disk, only the plug-ins that the agent has selected are looked at.
 */
export async function createRuravoResourceLoader(options: RuravoLoaderOptions): Promise<DefaultResourceLoader> {
  const { cwd, agentDir, context, coding, addresses, observe } = options;
  const observers = observe ? [requestObserver(observe)] : [];
  if (coding) return coding.createLoader({ observe, observers });
  const own = context ? agentSkills(context) : [];
  const plugins = await loadPlugins(context?.sharedPiPackages ?? []);
  const skills = [...own, ...plugins.skills.skills.filter(({ name }) => own.every((skill) => skill.name !== name))];
  const instructions = context?.resources['AGENTS.md'];
  const { reason: noBash = null } = context?.bash ? await bashAvailability() : {};
  const told = context && noBash ? withWarning(context, `bash: ${noBash}`) : context;
  const loader = new DefaultResourceLoader({
    cwd,
    agentDir,
    discover: false,
    skills: () => ({ skills, diagnostics: plugins.skills.diagnostics }),
    contextFiles: () =>
      context && instructions !== undefined ? [{ path: join(context.cwd, 'AGENTS.md'), content: instructions }] : [],
    systemPrompt: (_base, tools) => {
      const names = tools.map(({ name }) => name).filter((name) => name !== 'bash' || !noBash);
      return createSystemPrompt(new Set(names), told);
    },
    extensionFactories: [
      ...(isCodemodeEnabled(context) ? [createCodemodeExtension()] : []),
      ...observers,
      ...plugins.extensions.map((extension) => addresses?.guarded(extension) ?? extension),
    ],
  });
  await loader.reload();
  return loader;
}

const withWarning = (context: AgentContext, warning: string): AgentContext => ({
  ...context,
  resourceWarnings: [...(context.resourceWarnings ?? []), warning],
});

const requestObserver =
  (observe: Observe): ExtensionFactory =>
  (session) => {
    session.on('context', ({ messages }) => ({
      messages: withoutRepeatedBlocks(compactCompletedOutputToolCalls(messages)),
    }));
    session.on('before_provider_request', ({ payload }) => observe('request', payload));
    session.on('after_provider_response', (response) => observe('runtime', response));
  };
