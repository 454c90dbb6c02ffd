import { join } from 'node:path';
import { DefaultResourceLoader, type ExtensionFactory } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { agentSkills } from './agent-skills.js';
import { compactCompletedOutputToolCalls } from './completed-outputs.js';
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
 * execution began. Nothing is looked for on the disk.
 */
export async function createRuravoResourceLoader(options: RuravoLoaderOptions): Promise<DefaultResourceLoader> {
  const { cwd, agentDir, context, observe } = options;
  const skills = context ? agentSkills(context) : [];
  const instructions = context?.resources['AGENTS.md'];
  const loader = new DefaultResourceLoader({
    cwd,
    agentDir,
    discover: false,
    skills: ({ diagnostics }) => ({ skills, diagnostics }),
    contextFiles: () =>
      context && instructions !== undefined ? [{ path: join(context.cwd, 'AGENTS.md'), content: instructions }] : [],
    systemPrompt: () => createSystemPrompt(context),
    extensionFactories: observe ? [requestObserver(observe)] : [],
  });
  await loader.reload();
  return loader;
}

const requestObserver =
  (observe: Observe): ExtensionFactory =>
  (session) => {
    session.on('context', ({ messages }) => ({ messages: compactCompletedOutputToolCalls(messages) }));
    session.on('before_provider_request', ({ payload }) => observe('request', payload));
    session.on('after_provider_response', (response) => observe('runtime', response));
  };
