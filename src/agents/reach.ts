import { resolve } from 'node:path';
import type { Connections } from '../connections/service.js';
import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import { usedSkills } from '../contracts/agents/resource-selection.js';
import { filterConnectorBindings } from '../contracts/connections/account-selection.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
  mergeConnectionSources,
} from '../contracts/connections/connection-bindings.js';
import { inFull, isInside } from '../kernel/canonical-path.js';
import type { AgentStore } from './store/agent-store.js';

const knowledge = { none: 0, read: 1, 'read-write': 2 } as const;

/** What an agent can do beyond its own folder and the tools that all agents have. */
interface Reach {
  /** The agent comes with the application, and its user trusts it with more than is written here. */
  readonly isSystem: boolean;
  readonly hasShell: boolean;
  /** The agent works in a project of the user with all the rights of the user. */
  readonly isCoding: boolean;
  readonly folders: readonly string[];
  readonly packages: readonly string[];
  /** Skills of the library whose secrets a shell can use. */
  readonly secrets: readonly string[];
  readonly accounts: ConnectionBindingsSchema;
  /** What the agent may do with the knowledge of all agents: nothing, read it, or write as well. */
  readonly knowledge: number;
}

export interface ReachServices {
  readonly agents: Pick<AgentStore, 'get'>;
  readonly connections: Pick<Connections, 'list' | 'applicationBindings'>;
}

/** Whether it can run programs of whatever kind. */
export const runsPrograms = ({ bash, coding }: Pick<AgentRecordSchema, 'bash' | 'coding'>): boolean => bash || !!coding;

/** What an agent in this folder may read beyond it. */
export const foldersOutside = (directory: string, inputs: readonly string[]): string[] =>
  inputs.map((path) => resolve(directory, inFull(path))).filter((path) => !isInside(directory, path));

function reachOf(agent: AgentRecordSchema, connections: ReachServices['connections']): Reach {
  const { directory, coding, enabledConnectors, resourceSelection: selection, connections: own = [] } = agent;
  const approved = filterConnectorBindings(
    connections.applicationBindings(),
    connections.list(),
    enabledConnectors,
    selection,
  );
  const hasShell = runsPrograms(agent);
  return {
    isSystem: agent.ownership === 'system',
    hasShell,
    isCoding: !!coding,
    folders: foldersOutside(directory, agent.inputs),
    packages: selection?.plugins ?? [],
    secrets: hasShell && selection ? usedSkills(selection).map(({ id }) => id) : [],
    accounts: coding ? [] : [approved, selection?.connections ?? []].reduce(mergeConnectionSources, own),
    knowledge: knowledge[agent.ontologyAccess],
  };
}

/**
 * What the other agent can do and this one cannot, in words for an agent; undefined when there is nothing. Whoever is misled
 * by what it reads must not reach further through others than by itself.
 */
function advantageOf(other: Reach, own: Reach): string | undefined {
  const isCovered = (path: string) => own.isCoding || own.folders.some((folder) => isInside(folder, path));
  if (other.isSystem) return 'the rights of a system Agent';
  if (other.isCoding && !own.isCoding) return 'a coding project';
  if (other.hasShell && !own.hasShell) return 'a shell';
  if (!other.folders.every(isCovered)) return 'files and folders of the user';
  if (!own.isCoding && !isAmong(other.packages, own.packages)) return 'additional packages';
  if (!isAmong(other.secrets, own.secrets)) return 'skills with credentials';
  if (other.knowledge > own.knowledge) return 'more access to the workspace ontology';
  return includesConnectionSources(own.accounts, other.accounts) ? undefined : 'connected accounts';
}

/** The accounts that an agent may use. */
export const accountsOf = async ({ agents, connections }: ReachServices, agentId: string) =>
  reachOf(await agents.get(agentId), connections).accounts;

/** `advantageOf` for two agents by their ids. One that is gone has no rights left. */
export async function findAdvantage(
  { agents, connections }: ReachServices,
  otherId: string,
  ownId: string,
): Promise<string | undefined> {
  if (otherId === ownId) return undefined;
  const other = reachOf(await agents.get(otherId), connections);
  const own = await agents.get(ownId).then(
    (agent) => reachOf(agent, connections),
    () => nothing,
  );
  return advantageOf(other, own);
}

const nothing: Reach = {
  isSystem: false,
  hasShell: false,
  isCoding: false,
  folders: [],
  packages: [],
  secrets: [],
  accounts: [],
  knowledge: knowledge.read, // as every agent of which the user has not said otherwise
};

const isAmong = (items: readonly string[], all: readonly string[]) => items.every((item) => all.includes(item));
