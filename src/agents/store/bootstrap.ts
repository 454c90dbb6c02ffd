/*
 * Prepares the registry and the agents' folders at start. Interrupted work is settled first, then
 * missing system agents are published, then definitions and the code mode default go into one
 * registry revision, and the assistant's texts come last. A full disk during the last two steps is
 * only reported; other failures there stop the start.
 */
import { dirname } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import { failedWith } from '../../kernel/errors.js';
import { entryAt } from '../../kernel/managed-path.js';
import { renewAgentFolder } from './agent-folder.js';
import { writeAssistantFiles } from './assistant-files.js';
import { reconcileDeletions } from './deletion.js';
import { publishAgents, reconcileCreations } from './publication.js';
import { type Registry, revisedAgent, withAgents } from './registry.js';
import type { RegistryAccess } from './registry-file.js';
import { defaultCodemode, definitionChanges, newSystemAgent, systemDefinitions } from './system-agents.js';

/** Makes a workspace ready: finishes what was cut short, and brings the system agents, which it gives, up to date. */
export async function bootstrapWorkspace(registry: RegistryAccess): Promise<AgentRecordSchema[]> {
  // Settled before missing agents are looked for: the folder of a half-made system agent has no
  // record yet, and addMissingAgents would refuse it as a sign of a lost registry.
  await reconcileCreations(registry);
  await reconcileDeletions(registry);
  await addMissingAgents(registry);
  const { agents } = await registry
    .revise((current) => withCodemodeDefaults(withDefinitions(current)))
    .catch(async (error) => {
      waitForRoom(error);
      return registry.read();
    });
  await writeAssistantFiles(agents).catch(waitForRoom);
  return agents.filter(({ ownership }) => ownership === 'system');
}

/** On a full disk an upgrade waits for the next start: the agents work as they are. */
function waitForRoom(error: unknown): void {
  // keepFile passes the disk error on as the cause of a Refusal, while other errors may come bare
  // and are then tested themselves.
  const { cause = error } = error as { cause?: unknown };
  if (!failedWith(cause, 'ENOSPC', 'EDQUOT')) throw error;
  console.error('The disk is full, so the agents that come with the application stay as they are:', error);
}

async function addMissingAgents(registry: RegistryAccess): Promise<void> {
  const saved = (await registry.read()).agents;
  const missing = [];
  for (const definition of systemDefinitions) {
    const agent = newSystemAgent(registry.root, definition);
    const { id, directory } = agent;
    // A folder without a record is never adopted. With an empty registry the refusal names the
    // parent folder, since no agent in it is known. New agents are gathered and published
    // together, so a refusal publishes none.
    if (saved.some((candidate) => candidate.id === id)) await renewAgentFolder(directory);
    else if (await entryAt(directory)) throw registryLost(saved.length === 0 ? dirname(directory) : directory);
    else missing.push({ agent });
  }
  if (missing.length > 0) await publishAgents(registry, missing);
}

/** A new registry would hide all the agents whose folders are still there. */
const registryLost = (directory: string) =>
  new Refusal(
    'AGENT_STORAGE_FAILED',
    `The Agent registry does not know ${directory}. Restore .ruravo/agents.json, or move this directory away.`,
  );

function withDefinitions(registry: Registry): Registry {
  const changed = registry.agents.flatMap((agent) => {
    const change = definitionChanges(agent);
    return change ? [revisedAgent(agent, change)] : [];
  });
  // Without changes the same object goes back, not a copy.
  return changed.length > 0 ? withAgents(registry, changed) : registry;
}

/** Applied once. From then on the choice is the user's. */
function withCodemodeDefaults(registry: Registry): Registry {
  // Without this check, each start would undo a user's choice that differs from the default.
  if (registry.codemodeDefaultsVersion === 1) return registry;
  const changed = registry.agents
    .filter((agent) => agent.codemode !== defaultCodemode(agent))
    .map((agent) => revisedAgent(agent, { codemode: defaultCodemode(agent) }));
  // The mark is set even when no agent had to change.
  return { ...withAgents(registry, changed), codemodeDefaultsVersion: 1 };
}
