import { basename, join } from 'node:path';
import { z } from 'zod';
import { AgentIdSchema, AgentRecordSchema, SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { AgentGroupsSchema } from '../../contracts/agents/organization.js';
import { hasRepeats, UuidSchema } from '../../contracts/identifiers.js';
import { isRecord } from '../../contracts/json.js';
import { Refusal } from '../../contracts/operation.js';
import { textMap } from '../../kernel/records.js';
import { systemAgentFolder } from './agent-folder.js';
import { registryInPlace } from './moved-registry.js';
import { faultsOfSystemAgent, SYSTEM_AGENT_DEFINITION_VERSION } from './system-agents.js';

const ReceiptSchema = z.strictObject({ digest: z.string(), agentId: z.string() });

/** All that is kept of the agents of the workspace `root`. */
export const registrySchema = (root: string) =>
  z.preprocess((stored) => registryInPlace(root, stored), checkedRegistry(root));
export type Registry = z.output<ReturnType<typeof registrySchema>>;

const checkedRegistry = (root: string) =>
  z
    .strictObject({
      organization: AgentGroupsSchema.default(() => ({ revision: 0, groups: [] })),
      version: z.literal(1),
      codemodeDefaultsVersion: z.literal(1).optional(),
      resourceSelectionVersion: z.literal(2).optional(),
      agents: z.preprocess(withoutRetired, z.array(z.preprocess(inOwnForm, AgentRecordSchema))),
      /** What each creation key has made. They stay when their agent goes. */
      receipts: textMap(ReceiptSchema),
      deleting: z.array(AgentIdSchema).default(() => []),
      /** Agents whose folder is not finished. Nobody sees them yet. */
      creating: z.array(z.strictObject({ agent: AgentRecordSchema, token: UuidSchema })).default(() => []),
    })
    .superRefine((registry, context) => {
      for (const message of faultsOf(root, registry)) context.addIssue({ code: 'custom', message });
    });

export const emptyRegistry = (): Registry => ({
  organization: { revision: 0, groups: [] },
  version: 1,
  agents: [],
  receipts: new Map(),
  deleting: [],
  creating: [],
});

/** Drops the record of a system agent that the application no longer has. Its folder stays. */
const withoutRetired = (agents: unknown): unknown =>
  Array.isArray(agents)
    ? agents.filter((agent) => agent?.id !== 'improve-agent' || agent.ownership !== 'system')
    : agents;

/** For a short time, agents that were renamed had one more field, which earlier versions refuse. */
function inOwnForm(agent: unknown): unknown {
  if (!isRecord(agent)) return agent;
  const { namedAt: _, ...record } = agent;
  return record;
}

const systemIds: ReadonlySet<string> = new Set(SYSTEM_AGENT_IDS);

/** Whoever has edited the file by hand repairs it by what stands here. */
function* faultsOf(root: string, { agents, creating }: Pick<Registry, 'agents' | 'creating'>): Generator<string> {
  const records = [...agents, ...creating.map(({ agent }) => agent)];
  if (hasRepeats(creating.map(({ token }) => token))) yield 'Two unfinished Agents have the same token.';
  if (hasRepeats(records.map(({ id }) => id))) yield 'Two Agents have the same id.';
  if (hasRepeats(records.map(({ directory }) => directory))) yield 'Two Agents have the same directory.';
  for (const agent of records) {
    const { id, ownership, definitionVersion, directory } = agent;
    const isSystem = systemIds.has(id);
    const folder = isSystem ? systemAgentFolder(root, id) : join(root, 'agents', basename(directory));
    if (directory !== folder) yield `${id}: directory must be ${JSON.stringify(folder)}.`;
    if ((ownership === 'system') !== isSystem) yield `${id}: ownership must be "${isSystem ? 'system' : 'user'}".`;
    if (!isSystem && definitionVersion !== null) yield `${id}: definitionVersion must be null.`;
    if ((definitionVersion ?? 0) > SYSTEM_AGENT_DEFINITION_VERSION) yield `${id}: saved by a newer application.`;
    for (const fault of faultsOfSystemAgent(agent)) yield `${id}: ${fault}.`;
  }
}

/** A workspace always has its system agents: without any, the file is away for a moment, and none may take its place. */
export function requireSaved({ agents }: Registry): void {
  if (agents.length > 0) return;
  throw new Refusal(
    'AGENT_STORAGE_FAILED',
    'The Agent registry is missing. Restore .ruravo/agents.json in this workspace; nothing was saved.',
  );
}

/** The agent with this id, unless it is on its way out. */
export function selectAgent({ agents, deleting }: Registry, id: string): AgentRecordSchema {
  if (deleting.includes(id)) {
    throw new Refusal('AGENT_CONFLICT', 'Agent deletion is pending. Retry deletion or restart to reconcile it.');
  }
  const agent = agents.find((candidate) => candidate.id === id);
  if (!agent) throw new Refusal('AGENT_NOT_FOUND', 'Agent not found in this workspace.');
  return agent;
}

/** Puts changed agents in their old places. Each is checked, and its fields come into their order. */
export function withAgents(registry: Registry, changed: readonly AgentRecordSchema[]): Registry {
  const next = new Map(changed.map((agent) => [agent.id, AgentRecordSchema.parse(agent)]));
  return { ...registry, agents: registry.agents.map((agent) => next.get(agent.id) ?? agent) };
}

/** A changed configuration: whoever still holds the old revision is refused. */
export const revisedAgent = (agent: AgentRecordSchema, change: Partial<AgentRecordSchema>): AgentRecordSchema => ({
  ...agent,
  ...change,
  revision: agent.revision + 1,
  updatedAt: new Date().toISOString(),
});

export function requireRevision(agent: AgentRecordSchema, expected: number | undefined, detail?: string): void {
  if (agent.revision === expected) return;
  throw new Refusal('AGENT_CONFLICT', detail ?? 'Agent changed. Inspect its current revision before retrying.');
}

/** Only its owner's agents can be changed in every part, and only by who knows their current state. */
export function requireEditable(agent: AgentRecordSchema, expectedRevision: number | undefined): void {
  if (agent.ownership === 'system') {
    throw new Refusal(
      'AGENT_PROTECTED',
      'System Agent definitions cannot be modified or deleted. Create a user-owned Agent for a custom behavior.',
    );
  }
  requireRevision(agent, expectedRevision);
}
