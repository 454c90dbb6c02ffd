import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { toolsGivenWith } from './tools.js';

/** Skills that come with the application. */
export const BUNDLED_SKILL_IDS = ['query-site-history', 'use-torvek'] as const;

/** What a new agent may use. */
export const DEFAULT_AGENT_TOOLS: readonly string[] = toolsGivenWith('agent');

export const HISTORY_RESOURCE_TOOLS: readonly string[] = toolsGivenWith('query-site-history');

/** The tools that a selection can switch off; all others stay whatever it says. */
export const RESOURCE_TOOL_NAMES = [...DEFAULT_AGENT_TOOLS, ...HISTORY_RESOURCE_TOOLS];

/** What an agent may use of all that the application offers. */
export const ResourceSelectionSchema = z.strictObject({
  bundledSkills: z.array(z.enum(BUNDLED_SKILL_IDS)).max(2).optional(),
  disabledSkills: z.array(text(0, 240)).max(200).optional(),
  tools: z.array(z.string().regex(/^[A-Za-z0-9_-]{1,100}$/, 'Invalid tool name')).max(200),
  plugins: z.array(UuidSchema).max(100),
  skills: z.array(z.strictObject({ id: UuidSchema, version: DigestSchema })).max(100),
  connections: ConnectionBindingsSchema,
});
export type ResourceSelectionSchema = z.output<typeof ResourceSelectionSchema>;

export const emptyResourceSelection = (): ResourceSelectionSchema => ({
  tools: [...DEFAULT_AGENT_TOOLS],
  plugins: [],
  skills: [],
  connections: [],
});

/** Of the selected skills of the library, those that are not switched off for the agent. */
export const usedSkills = ({
  skills,
  disabledSkills = [],
}: Pick<ResourceSelectionSchema, 'skills' | 'disabledSkills'>): ResourceSelectionSchema['skills'] =>
  skills.filter(({ id }) => !disabledSkills.includes(mainFileOf(id)));

/** The file by which a skill of the library is switched off for an agent. */
export const mainFileOf = (id: string): string => `skills/library-${id}/SKILL.md`;

/** The tools of an agent that is given a product skill, or loses one: its tools come and go with it. */
export function toolsWithSkill(tools: readonly string[], skill: string, isGiven: boolean): string[] {
  const own: readonly string[] = skill === 'query-site-history' ? HISTORY_RESOURCE_TOOLS : [];
  const others = tools.filter((tool) => !own.includes(tool));
  return isGiven ? [...others, ...own] : others;
}

/** The part of the available accounts that the selection allows; without a selection, all of it. */
export function selectedBindings(
  available: ConnectionBindingsSchema,
  selection?: ResourceSelectionSchema,
): ConnectionBindingsSchema {
  if (!selection) return structuredClone(available);
  return available.flatMap(({ connectionId, capabilities }) => {
    const selected = selection.connections.find((binding) => binding.connectionId === connectionId);
    const kept = capabilities.filter((capability) => selected?.capabilities.includes(capability));
    return kept.length > 0 ? [{ connectionId, capabilities: kept }] : [];
  });
}

export const excludedResourceTools = (selection?: ResourceSelectionSchema): string[] =>
  selection ? RESOURCE_TOOL_NAMES.filter((tool) => !selection.tools.includes(tool)) : [];
