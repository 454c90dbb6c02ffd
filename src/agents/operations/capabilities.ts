import { type CapabilityUpdateSchema, capabilities as family } from '../../contracts/agents/capabilities.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import type { AgentCapabilities } from '../capabilities/agent-capabilities.js';
import { citableCalls } from '../capabilities/evidence.js';

export interface CapabilityServices {
  readonly capabilities: AgentCapabilities;
  readonly runtime: {
    /** The calls of an execution so far. */
    tools(executionId: string): readonly ToolEvidenceSchema[];
  };
  readonly records: {
    find(executionId: string): Promise<{
      readonly outcome: { readonly target: { readonly id: string } };
      readonly tools: readonly ToolEvidenceSchema[];
    }>;
  };
}

export const capabilityHandlers = (services: CapabilityServices) =>
  serve(family, {
    'agents.capabilities.read': async ({ agentId }, { agent }) => {
      const state = await services.capabilities.read(agentId);
      return agent?.agentId === agentId ? { ...state, updateContext: updateContext(services, agent) } : state;
    },
    'agents.capabilities.update': async (request, { agent }) =>
      services.capabilities.update(request, await namedCalls(services, request, agent)),
  });

const updateContext = ({ runtime }: CapabilityServices, { executionId }: AgentRequestContext) => ({
  executionId,
  evidence: citableCalls(runtime.tools(executionId)),
});

/** An agent speaks for itself, by what it has just done; the user may name any execution of the agent. */
async function namedCalls(
  { runtime, records }: CapabilityServices,
  { agentId, executionId }: CapabilityUpdateSchema,
  asking: AgentRequestContext | undefined,
): Promise<readonly ToolEvidenceSchema[]> {
  if (asking) {
    if (asking.agentId === agentId && asking.executionId === executionId) return runtime.tools(executionId);
    throw new Refusal('AGENT_PROTECTED', 'Publish only your own capability state using this execution.');
  }
  const { outcome, tools } = await records.find(executionId);
  if (outcome.target.id !== agentId) throw new Refusal('AGENT_PROTECTED');
  return tools;
}
