import type { Connections } from '../../connections/service.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import type { AgentVerificationSchema, AgentVerifySchema } from '../../contracts/agents/agent-verification.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentResources } from '../resources/agent-resources.js';
import { verifyAgentConfiguration } from './configuration-checks.js';
import { agentConnectionWarnings } from './connection-warnings.js';

export interface VerificationServices {
  readonly resources: Pick<AgentResources, 'snapshot'>;
  readonly connections: Connections;
  /** Whether the agent could run now; undefined when that cannot be told. */
  readonly readinessOf: (agentId: string) => Promise<AgentStateSchema | undefined>;
}

/** Compares what the agent is with what the user's task needs. Whether the task succeeds, only a run can show. */
export async function verifyAgent(
  { resources, connections, readinessOf }: VerificationServices,
  request: AgentVerifySchema,
): Promise<AgentVerificationSchema> {
  const { agentId, expectedConnectors } = request;
  const snapshot = await resources.snapshot(agentId);
  const checks = [
    ...(await verifyAgentConfiguration(snapshot.agent, snapshot.resources, request)),
    ...snapshot.warnings.map((message, index) => ({ field: `files.${index}`, passed: false, message })),
  ];
  const state = await readinessOf(agentId).catch(() => undefined); // "agents.state" tells why
  if (state && state.revision !== snapshot.agent.revision) {
    throw new Refusal('AGENT_CONFLICT', 'Agent changed during verification; inspect and verify again.');
  }
  return {
    agentId,
    revision: snapshot.agent.revision,
    checks,
    configurationPassed: checks.every(({ passed }) => passed),
    connectionWarnings: agentConnectionWarnings(
      { ...snapshot.agent, enabledConnectors: expectedConnectors },
      connections,
    ),
    ready: state?.ready ?? false,
    canActivate: state?.canActivate ?? false,
    trial: 'not-verified',
  };
}
