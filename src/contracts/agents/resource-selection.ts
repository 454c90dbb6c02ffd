import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text } from '../text.js';

/** Skills that come with the application. */
export const BUNDLED_SKILL_IDS = ['query-site-history', 'use-torvek'] as const;

/** What a new agent may use. */
export const DEFAULT_AGENT_TOOLS = [
  'read',
  'write',
  'edit',
  'grep',
  'find',
  'ls',
  'ruruvevev',
  'write_output',
  'render_ui',
  'codemode',
] as const;

/** The tools that a selection can switch off; all others stay whatever it says. */
export const RESOURCE_TOOL_NAMES = DEFAULT_AGENT_TOOLS;

/** The tools that come with the skill "query-site-history". */
export const HISTORY_RESOURCE_TOOLS = [
  'site_history_overview',
  'site_history_details',
  'syslog_review_batch',
  'syslog_save_batch',
] as const;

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
