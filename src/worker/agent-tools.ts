import { join } from 'node:path';
import type { AgentSessionOptions, Tool } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { excludedResourceTools } from '../contracts/agents/resource-selection.js';
import { isAmong } from '../contracts/catalogue.js';
import { createConfinedBashTool } from './bash/confined-bash.js';
import type { PiCoding } from './coding/pi-coding.js';
import type { Exchanges } from './exchanges.js';
import { createBasicTools } from './tools/basic-tools.js';
import { createRuruvevevTool, type InvokeOperation } from './tools/operation-tool.js';
import type { OwnTool } from './tools/own-tool.js';
import { createRenderUiTool } from './tools/render-ui.js';
import { ResourceSnapshot } from './tools/resource-snapshot.js';
import { createWriteOutputTool } from './tools/write-output.js';

/** The application's own tools, as far as they exist, with those for the files that the agent works on. */
export function agentTools(
  context: AgentContext,
  exchanges: Exchanges,
  dataDirectory: string,
  coding?: PiCoding,
): Tool[] {
  const excluded = excludedResourceTools(context.resourceSelection);
  const hasTool = (name: string) => !excluded.includes(name) && tools.some((tool) => tool.name === name);
  const snapshot = new ResourceSnapshot(context);
  const invoke: InvokeOperation = async (callId, request, signal) => {
    const envelope = await exchanges.invokeOperation(callId, request, signal);
    if (envelope.ok && isAmong(request.operation, ['resources.write', 'resources.commit', 'resources.remove'])) {
      const { path } = envelope.data as { readonly path: string };
      if (request.input.agentId === context.id) await snapshot.renew(join(context.cwd, path));
    }
    return envelope;
  };
  const { authorizeFileRead: authorize, prepareOwnChange } = exchanges;
  const files = { authorize, prepareOwnChange, dataDirectory, hasTool };
  const own: OwnTool[] = [createRuruvevevTool(invoke), createWriteOutputTool(exchanges), createRenderUiTool(exchanges)];
  const tools: Tool[] = [
    ...(coding?.tools(snapshot) ?? createBasicTools(context, files, snapshot)),
    ...(context.bash && !coding ? [createConfinedBashTool(context, dataDirectory, exchanges.authorizeAnyAddress)] : []),
    ...own,
  ];
  return tools;
}

/** One tool for each thing that the accounts of the task can do. Most tasks have none, and the contracts take time to load. */
export async function accountTools(
  { connections = [], selectedConnectionIds: selected }: AgentContext,
  { invokeOperation }: Pick<Exchanges, 'invokeOperation'>,
): Promise<Tool[]> {
  const ofTask = connections.filter(({ connectionId }) => selected?.includes(connectionId) ?? true);
  if (ofTask.length === 0) return [];
  const { createConnectorTools } = await import('./tools/connector-tools.js');
  return createConnectorTools(ofTask, invokeOperation);
}

/** What the agent's product skills bring along. Their contracts take time to load, and few agents have them. */
export async function skillTools(
  { resources }: Pick<AgentContext, 'resources'>,
  { invokeOperation }: Pick<Exchanges, 'invokeOperation'>,
): Promise<Tool[]> {
  if (!Object.hasOwn(resources, 'predefine-skills/query-site-history/SKILL.md')) return [];
  const { createHistoryTools } = await import('./tools/history-tools.js');
  return createHistoryTools(invokeOperation);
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
    // Nobody knows beforehand what plug-ins and projects bring.
    tools: context?.coding || context?.sharedPiPackages?.length ? '*' : names,
    excludeTools: [
      ...excluded,
      ...(codemode ? [] : ['codemode']),
      ...(context?.coding ? [] : ['powershell', ...(context?.bash ? [] : ['bash'])]),
    ],
  };
}
