import { defineTool, type Tool } from '@ulmira/pi-runtime';
import { z } from 'zod';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { type ConnectorRequest, connectorRequests } from './connector-requests.js';
import type { InvokeOperation } from './operation-tool.js';

/**
 * Tools for what the accounts of the task can do. A model can name no other account; whether it may use this one now is for
 * the host to say, at every call.
 */
export const createConnectorTools = (accounts: ConnectionBindingsSchema, invoke: InvokeOperation): Tool[] =>
  connectorRequests.flatMap((request) => {
    const able = accounts.filter(({ capabilities }) => request.capabilities.some((id) => capabilities.includes(id)));
    const [first, ...others] = new Set(able.map(({ connectionId }) => connectionId));
    return first === undefined ? [] : [createTool(request, z.enum([first, ...others]), invoke)];
  });

function createTool(
  { name, label, description, operation, input, account, accountText, fixed }: ConnectorRequest,
  permitted: z.ZodEnum,
  invoke: InvokeOperation,
): Tool {
  const schema = input.extend({ [account]: accountText ? permitted.describe(accountText) : permitted });
  return defineTool({
    ...{ name, label, description },
    parameters: z.toJSONSchema(schema, { io: 'input' }),
    executionMode: 'sequential',
    async execute(callId, args, signal) {
      const envelope = await invoke(callId, { operation, input: { ...schema.parse(args), ...fixed } }, signal);
      return { content: [{ type: 'text', text: JSON.stringify(envelope) }], details: envelope };
    },
  });
}
