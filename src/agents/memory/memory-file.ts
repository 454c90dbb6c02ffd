import { z } from 'zod';
import { LegacyImportSchema } from '../../contracts/agents/memory.js';
import { AgentJson } from '../agent-json.js';

const EntrySchema = z.object({
  key: z.string(),
  text: z.string(),
  updatedAt: z.string(),
  /** The words of the user that asked for it, and the run whose agent heard them. */
  source: z.object({
    quote: z.string(),
    executionId: z.string().optional(),
    /** The run had seen data of connected accounts, so the text may hold some. */
    sawAccounts: z.boolean().optional(),
  }),
});

const EventSchema = z.object({
  /** The revision that the change made. */
  revision: z.int(),
  action: z.enum(['save', 'forget']),
  key: z.string(),
  at: z.string(),
  executionId: z.string().optional(),
  /** The digest of the text that was saved. */
  hash: z.string().optional(),
});

/** All that an agent remembers, and its latest changes. */
export const MemorySchema = z.object({
  version: z.literal(1),
  legacyImport: LegacyImportSchema.default('complete'),
  revision: z.int().min(0),
  entries: z.array(EntrySchema),
  events: z.array(EventSchema),
});
export type MemorySchema = z.output<typeof MemorySchema>;

export const emptyMemory = (): MemorySchema => ({
  version: 1,
  legacyImport: 'complete',
  revision: 0,
  entries: [],
  events: [],
});

export const memoryFile = (): AgentJson<MemorySchema> =>
  new AgentJson('.ruravo/memory.json', { schema: MemorySchema, initial: emptyMemory, maxBytes: 2 * 2 ** 20 });

/** What the agent reads, page by page. */
export const renderedMemory = (entries: MemorySchema['entries']): string =>
  entries.map(({ key, text }) => `## ${key}\n${text}`).join('\n\n');
