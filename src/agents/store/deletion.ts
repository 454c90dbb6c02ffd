import type { AgentDeleteSchema } from '../../contracts/agents/agent-changes.js';
import { Refusal } from '../../contracts/operation.js';
import { agentFolderStands, removeAgentFolder } from './agent-folder.js';
import { type Registry, requireEditable } from './registry.js';
import type { RegistryAccess } from './registry-file.js';

/** Saves the intent, removes the folder, then the record. From the intent on nobody can use the agent any more. */
export async function deleteAgent(
  registry: RegistryAccess,
  { agentId, expectedRevision }: AgentDeleteSchema,
): Promise<void> {
  const { agents } = await registry.revise(async (current) => {
    const agent = current.agents.find(({ id }) => id === agentId);
    if (!agent) return current;
    requireEditable(agent, expectedRevision);
    if (current.deleting.includes(agentId)) return current;
    await agentFolderStands(agent.directory); // refuses a link before anything is saved; a missing folder is fine
    return { ...current, deleting: [...current.deleting, agentId] };
  });
  const agent = agents.find(({ id }) => id === agentId);
  if (!agent) return;
  await removeAgentFolder(agent.directory);
  await registry.revise((current) => forget(current, agentId));
}

/** Finishes what a killed process has begun. What cannot be removed now stays pending and does not stop the start. */
export async function reconcileDeletions(registry: RegistryAccess): Promise<void> {
  const { agents, deleting } = await registry.read();
  for (const id of deleting) {
    const agent = agents.find((candidate) => candidate.id === id);
    if (agent?.ownership !== 'user') throw new Refusal('AGENT_STORAGE_FAILED', 'Invalid pending deletion.');
    try {
      await removeAgentFolder(agent.directory);
      await registry.revise((current) => forget(current, id));
    } catch (error) {
      if (error instanceof Refusal) throw error;
      console.error(`The deletion of the agent at ${agent.directory} is not complete:`, error);
    }
  }
}

const forget = (registry: Registry, agentId: string): Registry => ({
  ...registry,
  agents: registry.agents.filter(({ id }) => id !== agentId),
  deleting: registry.deleting.filter((id) => id !== agentId),
});
