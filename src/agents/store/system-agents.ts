import { AgentRecordSchema, type SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import {
  emptyResourceSelection,
  type ResourceSelectionSchema,
  toolsWithSkill,
} from '../../contracts/agents/resource-selection.js';
import { systemAgentFolder } from './agent-folder.js';

/** Raise it with every change of a definition: the next start then brings the saved agents up to date. */
export const SYSTEM_AGENT_DEFINITION_VERSION = 35;

type Definition = { readonly id: (typeof SYSTEM_AGENT_IDS)[number] } & Readonly<
  Pick<AgentRecordSchema, 'name' | 'purpose' | 'defaultTask' | 'bundledSkills' | 'enabledConnectors'> &
    Partial<Pick<AgentRecordSchema, 'ontologyAccess' | 'new'>>
>;

export const systemDefinitions: readonly Definition[] = [
  {
    id: 'dar-idovad',
    name: 'Ask vopras',
    purpose: 'Help users inspect and manage application features.',
    defaultTask: '',
    bundledSkills: [],
    enabledConnectors: [],
  },
  {
    id: 'create-agent',
    name: 'Create agent',
    purpose: 'Discover configuration contracts, create and refine user-owned agents, and verify their results.',
    defaultTask: '',
    bundledSkills: [],
    enabledConnectors: ['google-workspace', 'vopra'],
  },
  {
    id: 'network-query',
    name: 'Network Query',
    purpose:
      'Answer network-history questions from saved device snapshots and syslog evidence, with sources and explicit limits.',
    defaultTask: '',
    bundledSkills: ['query-site-history', 'use-torvek'],
    enabledConnectors: ['vopra'],
  },
  {
    id: 'daily-manager',
    name: '每日網路巡檢',
    purpose: 'Inspect network evidence, collect fresh data when the task requires it, and publish daily findings.',
    defaultTask:
      'Collect a current device snapshot and available syslog, then inspect the evidence and publish a daily network report using actual collection time. Compare saved observations from the previous day when available. Reuse precollected evidence when supplied. Preserve source coverage and explicit evidence gaps; do not require syslog timezone.',
    bundledSkills: ['query-site-history', 'use-torvek'],
    enabledConnectors: ['vopra'],
    ontologyAccess: 'read-write',
    new: true,
  },
  {
    id: 'knowledge-curator',
    name: 'Knowledge Curator',
    purpose:
      'Ingest mails, chats, large files and folders into the workspace ontology with automatic deduplication, temporal SUPERSEDES evolution and dynamic schema extension.',
    defaultTask: '',
    bundledSkills: [],
    enabledConnectors: ['google-workspace', 'vopra'],
    ontologyAccess: 'read-write',
  },
  {
    id: 'knowledge-navigator',
    name: 'Knowledge Navigator',
    purpose:
      'Answer questions and surface cross-domain associations using the workspace ontology as the primary source and external web/tools as secondary context.',
    defaultTask: '',
    bundledSkills: [],
    enabledConnectors: ['google-workspace', 'vopra'],
    ontologyAccess: 'read',
  },
];

/** What a registry may still say of these agents, up to that version. The next start replaces it. */
const earlierTexts: readonly {
  readonly id: Definition['id'];
  readonly until: number;
  readonly texts: Partial<Pick<Definition, 'name' | 'purpose' | 'defaultTask'>>;
}[] = [
  {
    id: 'daily-manager',
    until: 13,
    texts: {
      name: '每日總管',
      purpose:
        'Review script-collected network history, retain important timestamped evidence and publish daily findings.',
      defaultTask:
        'Review available saved device snapshots and syslog evidence. Preserve chronology and unknown states; publish a daily report with script coverage and explicit evidence gaps.',
    },
  },
  {
    id: 'daily-manager',
    until: 14,
    texts: {
      defaultTask:
        'Collect a current device snapshot and the previous 24 hours of syslog, then inspect the evidence and publish a daily network report. Reuse precollected evidence when supplied. Preserve chronology, source coverage and explicit evidence gaps.',
    },
  },
  {
    id: 'dar-idovad',
    until: 34,
    texts: { purpose: 'Help users inspect and manage vopras through its application operations.' },
  },
];

/** How to put right what somebody has changed in a saved system agent although it is fixed. */
export function faultsOfSystemAgent(agent: AgentRecordSchema): string[] {
  const definition = systemDefinitions.find(({ id }) => id === agent.id);
  if (!definition) return [];
  const { name, purpose, defaultTask, bundledSkills } = definition;
  const version = agent.definitionVersion ?? 0;
  const isCurrent = version >= SYSTEM_AGENT_DEFINITION_VERSION;
  const fixed = { name, purpose, defaultTask, outputRules: '', ...(isCurrent && { bundledSkills }) };
  const earlier = earlierTexts.filter(({ id, until }) => id === agent.id && version <= until);
  const [nearest = []] = [fixed, ...earlier.map(({ texts }) => ({ ...fixed, ...texts }))]
    .map((expected) => differences(agent, expected))
    .sort((left, right) => left.length - right.length);
  return nearest;
}

const differences = (agent: AgentRecordSchema, expected: Partial<AgentRecordSchema>): string[] =>
  Object.entries(expected).flatMap(([field, value]) => {
    const text = JSON.stringify(value);
    return JSON.stringify(agent[field as keyof AgentRecordSchema]) === text ? [] : [`${field} must be ${text}`];
  });

export function newSystemAgent(root: string, definition: Definition): AgentRecordSchema {
  const now = new Date().toISOString();
  return AgentRecordSchema.parse({
    ...definition,
    resourceSelection: defaultSelection(definition),
    codemode: defaultCodemode(definition),
    tier: 'high',
    ownership: 'system',
    definitionVersion: SYSTEM_AGENT_DEFINITION_VERSION,
    directory: systemAgentFolder(root, definition.id),
    revision: 1,
    createdAt: now,
    updatedAt: now,
  });
}

/** What the definition fixes; everything else is the user's choice and stays. */
export function definitionChanges(agent: AgentRecordSchema): Partial<AgentRecordSchema> | undefined {
  const definition = systemDefinitions.find(({ id }) => id === agent.id);
  if (!definition || agent.definitionVersion === SYSTEM_AGENT_DEFINITION_VERSION) return undefined;
  const { name, purpose, defaultTask, bundledSkills } = definition;
  return {
    name,
    purpose,
    defaultTask,
    bundledSkills,
    definitionVersion: SYSTEM_AGENT_DEFINITION_VERSION,
    // Until then no profile meant this one.
    ...((agent.definitionVersion ?? 0) < 6 && agent.tier === null && { tier: 'high' as const }),
  };
}

export const defaultCodemode = ({ id }: { id: string }): boolean => id !== ASSISTANT_ID;

/** The basic tools, and those that belong to the agent's product skills. */
export const defaultSelection = ({
  bundledSkills,
}: Pick<AgentRecordSchema, 'bundledSkills'>): ResourceSelectionSchema => {
  const selection = emptyResourceSelection();
  const withSkill = (tools: string[], skill: string) => toolsWithSkill(tools, skill, true);
  return { ...selection, tools: bundledSkills.reduce(withSkill, selection.tools) };
};
