import { z } from 'zod';
import type { Family } from '../operation.js';
import { PiPluginSchema } from './plugins.js';
import { LibrarySkillSchema } from './skills.js';

/** The names of the agents that have selected a resource, for agents their ids; of many, the first and how many more. */
const usedBy = z.array(z.string());

export const ConnectionEntrySchema = z.object({
  id: z.string(),
  label: z.string(),
  connectorId: z.string(),
  /** Which account it is, where several have the same name. */
  accountDescription: z.string(),
  /** Whether the user allows it for the whole application. */
  applicationAllowed: z.boolean(),
  /** `allowed`: the user allows it for the whole application. */
  capabilities: z.array(z.object({ id: z.string(), label: z.string(), allowed: z.boolean().optional() })),
  usedBy,
});
export type ConnectionEntrySchema = z.output<typeof ConnectionEntrySchema>;

export const CatalogPageSchema = z.object({
  tools: z.array(z.string()),
  plugins: z.array(PiPluginSchema.extend({ usedBy })),
  skills: z.array(LibrarySkillSchema.extend({ usedBy })),
  connections: z.array(ConnectionEntrySchema),
  /** Why a list is empty that could not be read. The others are whole. */
  unavailable: z.object({ plugins: z.string().optional(), skills: z.string().optional() }).optional(),
  nextOffset: z.number().nullable(),
});
export type CatalogPageSchema = z.output<typeof CatalogPageSchema>;

export const globalResources = {
  'global.resources.catalog': {
    summary:
      'List global resources and affected Agents. Does not grant access or execute plugin code. Package tools are selected together by package.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    needs: ['selections'],
    input: z.strictObject({ offset: z.int().min(0).default(0) }),
    reply: CatalogPageSchema,
    errors: [],
    constraints: ['Agents find ids in usedBy, and the names to them with agents.list.'],
    examples: ["ruruvevev call global.resources.catalog '{}'"],
  },
} as const satisfies Family;
