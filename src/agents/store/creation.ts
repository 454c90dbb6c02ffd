import { randomUUID } from 'node:crypto';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import { userAgentFolder } from './agent-folder.js';
import type { CreationRequest } from './creation-request.js';
import { publishAgents, reconcileCreations } from './publication.js';
import { requireSaved, selectAgent } from './registry.js';
import type { RegistryAccess } from './registry-file.js';

const MAX_RECEIPTS = 10_000;

/** Makes an agent of the user's own, once for each key: a repeated request gets the agent as it is now. */
export async function createAgent(registry: RegistryAccess, request: CreationRequest): Promise<AgentRecordSchema> {
  const { key, digests, definition, imported } = request;
  await reconcileCreations(registry);
  const current = await registry.read();
  requireSaved(current);
  const receipt = current.receipts.get(key);
  if (receipt) {
    if (digests.includes(receipt.digest)) return selectAgent(current, receipt.agentId);
    throw new Refusal('AGENT_CONFLICT', 'This request key was used with different content.');
  }
  if (current.receipts.size >= MAX_RECEIPTS) {
    throw new Refusal('AGENT_INVALID', 'Agent creation receipt capacity reached.');
  }
  const agent = newUserAgent(registry.root, request);
  const saved = await publishAgents(registry, [
    {
      agent,
      instructions: definition.instructions,
      receipt: { key, digest: digests[0] },
      prepare: imported?.prepare,
    },
  ]);
  return selectAgent(saved, agent.id);
}

function newUserAgent(root: string, { definition, sources = [] }: CreationRequest): AgentRecordSchema {
  const { instructions: _, ...configuration } = definition;
  const id = randomUUID();
  const now = new Date().toISOString();
  return AgentRecordSchema.parse({
    ...configuration,
    codemode: configuration.codemode ?? true,
    ...(sources.length > 0 && { connectionSources: mergeConnectionSources(sources, []) }),
    id,
    ownership: 'user',
    directory: userAgentFolder(root, configuration.name, id),
    revision: 1,
    createdAt: now,
    updatedAt: now,
  });
}
