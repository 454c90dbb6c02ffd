import type { AgentSessionOptions, Tool } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { excludedResourceTools } from '../contracts/agents/resource-selection.js';
import type { Exchanges } from './exchanges.js';
import { createBasicTools } from './tools/basic-tools.js';
import { createRuruvevevTool } from './tools/operation-tool.js';

/** The application's own tools, as far as they exist. */
export const agentTools = (context: AgentContext, exchanges: Exchanges): Tool[] => [
  ...createBasicTools(context, exchanges.authorizeFileRead),
  createRuruvevevTool(exchanges.invokeOperation),
];

/** What of the tools at hand the agent may use as it is configured. Runs for the application itself have none. */
export function chooseTools(
  available: readonly Tool[],
  context: AgentContext | undefined,
): Pick<AgentSessionOptions, 'customTools' | 'tools' | 'excludeTools'> {
  const excluded = excludedResourceTools(context?.resourceSelection);
  const customTools = available.filter(({ name }) => !excluded.includes(name));
  const codemode = isCodemodeEnabled(context);
  const names = [...customTools.map(({ name }) => name), ...(codemode ? ['codemode'] : [])];
  return {
    customTools,
    tools: context?.sharedPiPackages?.length ? '*' : names, // nobody knows beforehand what plug-ins bring
    excludeTools: [
      ...excluded,
      ...(codemode ? [] : ['codemode']),
      ...(context?.coding ? [] : ['powershell', ...(context?.bash ? [] : ['bash'])]),
    ],
  };
}
