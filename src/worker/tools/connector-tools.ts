import { defineTool, type Tool } from '@ulmira/pi-runtime';
import { z } from 'zod';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { connectorTools } from './connector-tools.facts.js';
import type { InvokeOperation } from './operation-tool.js';

/**
 * Tools for what the accounts of the task can do. A model can name no other account; whether it may use this one now is for
 * the host to say, at every call.
 */
export const createConnectorTools = (accounts: ConnectionBindingsSchema, invoke: InvokeOperation): Tool[] =>
  connectorTools.flatMap((tool) => {
    const able = accounts.filter(({ capabilities }) => tool.capabilities.some((id) => capabilities.includes(id)));
    const permitted = [...new Set(able.map(({ connectionId }) => connectionId))];
    return permitted.length === 0 ? [] : [createTool(tool, permitted, invoke)];
  });

function createTool(
  { name, label, description, operation, account, fixed, parameters }: (typeof connectorTools)[number],
  permitted: readonly string[],
  invoke: InvokeOperation,
): Tool {
  const properties = parameters.properties as Record<string, object>;
  return defineTool({
    name,
    label,
    description,
    parameters: {
      ...parameters,
      properties: { ...properties, [account]: { ...properties[account], enum: permitted } },
    },
    executionMode: 'sequential',
    async execute(callId, args, signal) {
      const schema = (await inputOf(name)).extend({ [account]: z.enum(permitted) });
      const envelope = await invoke(callId, { operation, input: { ...schema.parse(args), ...fixed } }, signal);
      return { content: [{ type: 'text', text: JSON.stringify(envelope) }], details: envelope };
    },
  });
}

/** The contracts take time to load, and many tasks call none of these tools. */
async function inputOf(name: string): Promise<z.ZodObject> {
  const { connectorRequests } = await import('./connector-requests.js');
  const request = connectorRequests.find((each) => each.name === name);
  if (!request) throw new Error(`There is no tool ${name}.`);
  return request.input;
}
