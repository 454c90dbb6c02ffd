import type { Tool } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../contracts/agent-configuration.js';
import type { AgentContext } from '../contracts/agent-context.js';
import { excludedResourceTools } from '../contracts/resource-selection.js';
import type { Exchanges } from './exchanges.js';
import { createBasicTools } from './tools/basic-tools.js';
import { createRuruvevevTool } from './tools/operation-tool.js';

export interface ToolChoice {
  readonly customTools: readonly Tool[];
  /** Names of the tools that the model may use; "*" where extensions bring tools whose names nobody knows before. */
  readonly tools: '*' | readonly string[];
  readonly excludeTools: readonly string[];
}

/** The application's own tools, as far as they exist. */
export const agentTools = (context: AgentContext, exchanges: Exchanges): Tool[] => [
  ...createBasicTools(context, exchanges.authorizeFileRead),
  createRuruvevevTool(exchanges.invokeOperation),
];

/** What of the tools at hand the agent's configuration lets it use. Runs for the application itself have none. */
export function chooseTools(available: readonly Tool[], context: AgentContext | undefined): ToolChoice {
  const excluded = excludedResourceTools(context?.resourceSelection);
  const customTools = available.filter(({ name }) => !excluded.includes(name));
  const codemode = isCodemodeEnabled(context);
  const names = [...customTools.map(({ name }) => name), ...(codemode ? ['codemode'] : [])];
  return {
    customTools,
    tools: context?.sharedPiPackages?.length ? '*' : names,
    excludeTools: [
      ...excluded,
      ...(codemode ? [] : ['codemode']),
      ...(context?.coding ? [] : ['powershell', ...(context?.bash ? [] : ['bash'])]),
    ],
  };
}
