import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { trimmedText } from '../text.js';
import { seenAgent } from './agent-changes.js';
import { agentErrors } from './agents.js';
import { agentIconCatalog, noIconReasons } from './icons.js';

export const GroupIconSchema = z
  .enum(
    agentIconCatalog.map(({ id }) => id),
    'Choose an icon from the catalog.',
  )
  .nullable();
export type GroupIconSchema = z.output<typeof GroupIconSchema>;

const name = trimmedText(1, 60).regex(/^[ -~\u0080-\uffff]*$/, 'Group names cannot contain control characters.');

export const AgentGroupSchema = z.strictObject({ id: UuidSchema, icon: GroupIconSchema.optional(), name });
export type AgentGroupSchema = z.output<typeof AgentGroupSchema>;

/** The groups in the user's order. The revision rises with every saved change. */
export const AgentGroupsSchema = z.strictObject({
  revision: z.int().min(0),
  groups: z.array(AgentGroupSchema).max(20),
});
export type AgentGroupsSchema = z.output<typeof AgentGroupsSchema>;

export const GroupIconSuggestionSchema = z.strictObject({ name: trimmedText(1, 60) });
export type GroupIconSuggestionSchema = z.output<typeof GroupIconSuggestionSchema>;

export const AgentGroupSaveSchema = z.strictObject({
  expectedRevision: z.int().min(0),
  change: z.discriminatedUnion('action', [
    z.strictObject({ action: z.literal('create'), name, icon: GroupIconSchema.optional() }),
    z.strictObject({ action: z.literal('rename'), groupId: UuidSchema, name, icon: GroupIconSchema.optional() }),
    z.strictObject({ action: z.literal('delete'), groupId: UuidSchema }),
    z.strictObject({ action: z.literal('reorder'), groupIds: z.array(UuidSchema).max(20) }),
  ]),
});
export type AgentGroupSaveSchema = z.output<typeof AgentGroupSaveSchema>;

export const AgentOrganizeSchema = z.strictObject({
  agents: z.array(z.strictObject(seenAgent)).min(1).max(50),
  patch: z
    .strictObject({ groupId: UuidSchema.nullable().optional(), favorite: z.boolean().optional() })
    .refine(({ groupId, favorite }) => groupId !== undefined || favorite !== undefined, 'Supply groupId or favorite.')
    .meta({ minProperties: 1 }),
});
export type AgentOrganizeSchema = z.output<typeof AgentOrganizeSchema>;

export const AgentArchiveSchema = z.strictObject({ ...seenAgent, archived: z.boolean() });
export type AgentArchiveSchema = z.output<typeof AgentArchiveSchema>;

export const IconSuggestionSchema = z.strictObject({ icon: GroupIconSchema, reason: z.enum(noIconReasons).nullable() });
export type IconSuggestionSchema = z.output<typeof IconSuggestionSchema>;

const errors = [...agentErrors, 'EXECUTION_BUSY'] as const;

const usersOnly = { refuse: 'Manage Agent organization through the user UI or CLI.' } as const;
const needs = ['workspace', 'selections'] as const;

export const organization = {
  'agents.groups.list': {
    summary:
      'List the Agent groups of the workspace in display order, with their revision. Groups only organize Agents: they give no permissions and share no execution.',
    mutation: false,
    agents: 'allowed',
    shows: 'names',
    needs,
    input: z.strictObject({}),
    reply: AgentGroupsSchema,
    errors,
    examples: ["ruruvevev call agents.groups.list '{}'"],
  },
  'agents.groups.suggestIcon': {
    summary:
      'Ask the configured Kivo chooser for a catalog icon that fits the name of an Agent group. Only the name is sent and nothing is saved. A null icon comes with its reason; an icon can always be chosen by hand.',
    mutation: false,
    agents: usersOnly,
    shows: 'nothing',
    needs,
    input: GroupIconSuggestionSchema,
    reply: IconSuggestionSchema,
    errors,
    examples: [`ruruvevev call agents.groups.suggestIcon '{"name":"Network operations"}'`],
  },
  'agents.groups.save': {
    summary:
      'Create, rename, reorder or delete a group of Agents at the expected revision of the groups. A rename can also set or clear the icon; a deleted group leaves its Agents in place, without a group.',
    mutation: true,
    changes: 'shared',
    agents: usersOnly,
    shows: 'names',
    needs,
    tells: 'changed',
    input: AgentGroupSaveSchema,
    reply: AgentGroupsSchema,
    errors,
    examples: [
      `ruruvevev call agents.groups.save '{"expectedRevision":0,"change":{"action":"create","name":"Daily work"}}'`,
    ],
  },
  'agents.organize': {
    summary:
      'Move up to 50 Agents into a group or change their favorite mark, all or none, each at its expected revision. System Agents can be favorites but cannot be moved.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs,
    tells: 'changed',
    input: AgentOrganizeSchema,
    reply: z.strictObject({ agentIds: z.array(z.string()).max(50) }),
    errors,
    examples: [
      `ruruvevev call agents.organize '{"agents":[{"agentId":"<id>","expectedRevision":1}],"patch":{"favorite":true}}'`,
    ],
  },
  'agents.archive': {
    summary:
      'Archive or restore a user Agent at its expected revision, once its active work has ended. Files, history and output stay. Its schedules are paused and a restore does not resume them; an archived Agent is neither run nor routed to.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs,
    tells: 'changed',
    input: AgentArchiveSchema,
    reply: z.strictObject({ agentId: z.string(), revision: z.int(), archived: z.boolean() }),
    errors,
    examples: [`ruruvevev call agents.archive '{"agentId":"<id>","expectedRevision":1,"archived":true}'`],
  },
} as const satisfies Family;

/** Views of the agent library that hold system agents only. */
export const builtInAgentGroups = [
  { id: 'system', name: 'System Agents', icon: 'lucide:settings' },
  { id: 'knowledge', name: 'Knowledge Agents', icon: 'lucide:book-open' },
  { id: 'vopra', name: 'VOPRA', icon: 'lucide:network' },
] as const;

const builtInGroups: ReadonlyMap<string, 'knowledge' | 'vopra'> = new Map([
  ['knowledge-curator', 'knowledge'],
  ['knowledge-navigator', 'knowledge'],
  ['daily-manager', 'vopra'],
  ['daily-worker', 'vopra'],
  ['network-query', 'vopra'],
]);

/** The view that shows a system agent. */
export const builtInAgentGroup = (agentId: string): (typeof builtInAgentGroups)[number]['id'] =>
  builtInGroups.get(agentId) ?? 'system';
