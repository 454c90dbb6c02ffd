import { join } from 'node:path';
import type { AgentSessionOptions, Tool } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { excludedResourceTools } from '../contracts/agents/resource-selection.js';
import type { Exchanges } from './exchanges.js';
import { createBasicTools } from './tools/basic-tools.js';
import { createRuruvevevTool, type InvokeOperation } from './tools/operation-tool.js';
import { createRenderUiTool } from './tools/render-ui.js';
import { ResourceSnapshot } from './tools/resource-snapshot.js';
import { createWriteOutputTool } from './tools/write-output.js';

/** The application's own tools, as far as they exist. */
export function agentTools(context: AgentContext, exchanges: Exchanges, dataDirectory: string): Tool[] {
  const excluded = excludedResourceTools(context.resourceSelection);
  const hasTool = (name: string) => !excluded.includes(name) && tools.some((tool) => tool.name === name);
  const snapshot = new ResourceSnapshot(context);
  const invoke: InvokeOperation = async (callId, request, signal) => {
    const envelope = await exchanges.invokeOperation(callId, request, signal);
    if (envelope.ok && /^resources\.(write|commit|remove)$/.test(request.operation)) {
      const { path } = envelope.data as { readonly path: string };
      if (request.input.agentId === context.id) await snapshot.renew(join(context.cwd, path));
    }
    return envelope;
  };
  const tools: Tool[] = [
    ...createBasicTools(context, { authorize: exchanges.authorizeFileRead, dataDirectory, hasTool }, snapshot),
    createRuruvevevTool(invoke),
    createWriteOutputTool(exchanges),
    createRenderUiTool(exchanges),
  ];
  return tools;
}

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
