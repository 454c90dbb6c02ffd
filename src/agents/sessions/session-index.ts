import { z } from 'zod';
import { UuidSchema } from '../../contracts/identifiers.js';
import { textMap } from '../../kernel/records.js';
import { AgentJson } from '../agent-json.js';

const SessionEntrySchema = z.object({
  id: UuidSchema,
  /** Who began the conversation: "chat", "manual", "schedule:" with its id, or "legacy" when it was found on disk. */
  scope: z.string(),
  createdAt: z.string(),
  /** When the last turn of the conversation began. */
  touchedAt: z.string(),
  title: z.string().default(''),
  /** The user has chosen the conversation, or nobody knows where it comes from: it is never cleaned up. */
  protected: z.boolean().default(false),
  trashedAt: z.string().nullable().default(null),
  /** The conversation's file is deleted for good. */
  purged: z.boolean().default(false),
  /** What a run must have in common with the conversation to go on with it; see `sessionCompatibilityKey`. */
  compatibilityKey: z.string().optional(),
  /** The `compatibilityKey` in its earlier form. */
  legacyCompatibilityKey: z.string().optional(),
});
export type SessionEntry = z.output<typeof SessionEntrySchema>;

/** The conversations that an agent has ever had, and those that go on. */
const SessionIndexSchema = z.object({
  version: z.literal(1),
  /** The conversation that the user's next message continues. */
  selected: UuidSchema.nullable(),
  /** The conversations that the next runs continue, by the scope of the run. */
  scopes: textMap(UuidSchema),
  /** All conversations in the order in which they became known. None is ever removed. */
  entries: z.array(SessionEntrySchema),
});
export type SessionIndex = z.output<typeof SessionIndexSchema>;

export const sessionIndexFile = (): AgentJson<SessionIndex> =>
  new AgentJson('.ruravo/session-index.json', {
    schema: SessionIndexSchema,
    initial: () => ({ version: 1, selected: null, scopes: new Map(), entries: [] }),
    maxBytes: 64 * 2 ** 20, // an agent that runs every few minutes begins 100,000 conversations a year
  });

export const newEntry = (id: string, scope: string, createdAt: string): SessionEntry => ({
  id,
  scope,
  createdAt,
  touchedAt: createdAt,
  title: '',
  protected: scope === 'legacy',
  trashedAt: null,
  purged: false,
});

export const withEntry = (index: SessionIndex, changed: SessionEntry): SessionIndex => ({
  ...index,
  entries: index.entries.map((entry) => (entry.id === changed.id ? changed : entry)),
});
