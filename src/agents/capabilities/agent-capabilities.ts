import type { Connections } from '../../connections/service.js';
import type { CapabilityStateSchema, CapabilityUpdateSchema } from '../../contracts/agents/capabilities.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { Refusal } from '../../contracts/operation.js';
import { holdsKey } from '../memory/credentials.js';
import type { AgentStore } from '../store/agent-store.js';
import { citedEvidence } from './evidence.js';
import { fingerprintOf } from './fingerprint.js';
import { readState, writeState } from './state-file.js';

const VALID_MS = 7 * 86_400_000;

/** What each agent says that it can do. Whoever looks for an agent reads it, so it counts only while nothing has changed. */
export class AgentCapabilities {
  constructor(
    private readonly agents: Pick<AgentStore, 'access' | 'look'>,
    private readonly connections: Connections,
  ) {}

  read(agentId: string): Promise<CapabilityStateSchema> {
    return this.agents.look(agentId, async (agent) => readState(agent, await fingerprintOf(agent, this.connections)));
  }

  /** The caller has looked up the calls of the execution that the request names: they have to prove what is said. */
  async update(request: CapabilityUpdateSchema, tools: readonly ToolEvidenceSchema[]): Promise<CapabilityStateSchema> {
    const { agentId, expectedRevision, summary, limitations } = request;
    const evidence = citedEvidence(request, tools);
    if (holdsKey(summary + limitations)) {
      throw new Refusal('AGENT_INVALID', 'Do not publish credentials in capability state.');
    }
    return this.agents.access(agentId, {}, async (agent) => {
      const fingerprint = await fingerprintOf(agent, this.connections);
      const { revision } = await readState(agent, fingerprint);
      if (revision !== expectedRevision) {
        throw new Refusal('AGENT_CONFLICT', 'Capability state changed; read before retrying.');
      }
      const now = Date.now();
      const state: CapabilityStateSchema = {
        version: 1,
        agentId,
        revision: revision + 1,
        summary,
        limitations,
        status: 'observed',
        updatedAt: new Date(now).toISOString(),
        expiresAt: new Date(now + VALID_MS).toISOString(),
        fingerprint,
        evidence,
      };
      await writeState(agent, state);
      return state;
    });
  }
}
