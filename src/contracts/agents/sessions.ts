import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { AgentSessionSchema, AgentStateInputSchema, NewSessionInputSchema, NewSessionSchema } from './agent-state.js';

const agentId = text(1, 100);
const offset = z.int().min(0).default(0);
const nextOffset = z.int().nullable();
const selected = z.strictObject({ agentId, sessionId: UuidSchema });

/** A piece of a message. The pieces of one message have its id, and join to its text and its thinking. */
export const TranscriptPieceSchema = z.strictObject({
  id: z.string(),
  role: z.enum(['user', 'assistant']),
  text: z.string(),
  kind: z.enum(['pending', 'process', 'reply', 'partial', 'unknown']).optional(),
  /** The files and pictures that the user added. A picture can be read by its SHA-256. */
  attachments: z.array(z.strictObject({ name: z.string(), sha256: z.string().optional() })).optional(),
  /** The line about a finished tool call. */
  activity: z.boolean(),
  thinking: z.string().optional(),
  thinkingTruncated: z.boolean().optional(),
  executionId: z.string().optional(),
  executionStatus: z.string().optional(),
  /** The results of its execution are shown with this message. */
  resultOwner: z.boolean(),
  truncated: z.boolean(),
});
export type TranscriptPieceSchema = z.output<typeof TranscriptPieceSchema>;

export const SessionReadSchema = z.strictObject({
  agentId,
  offset,
  expectedRevision: text(0, 64).optional(),
  /** A piece of this picture is wanted, not one of the transcript: `offset` counts its bytes. */
  picture: z
    .string()
    .regex(/^[0-9a-f]{64}$/)
    .optional(),
});
export type SessionReadSchema = z.output<typeof SessionReadSchema>;

export const SessionPageSchema = z.strictObject({
  sessionId: UuidSchema.nullable(),
  revision: z.string(),
  /** The accounts that the conversation's last execution was given. */
  connectionIds: z.array(z.string()).optional(),
  /** Data of the user's accounts can be in the conversation, whoever may use them now. */
  hasSeenAccounts: z.literal(true).optional(),
  messages: z.array(TranscriptPieceSchema),
  /** In Base64. */
  picture: z.string().optional(),
  nextOffset,
  /** Some of the conversation cannot be shown. */
  incomplete: z.boolean(),
});
export type SessionPageSchema = z.output<typeof SessionPageSchema>;

export const SessionListSchema = z.strictObject({
  agentId,
  query: text(0, 200).default(''),
  offset,
  trash: z.boolean().default(false),
});
export type SessionListSchema = z.output<typeof SessionListSchema>;

export const SessionItemSchema = z.strictObject({
  id: UuidSchema,
  title: z.string(),
  preview: z.string(),
  at: z.string(),
  /** Who began the conversation. */
  origin: z.string(),
  /** The status of the last execution; "empty" when nothing was said, and no text when nobody knows. */
  status: z.string(),
  trashed: z.boolean(),
});
export type SessionItemSchema = z.output<typeof SessionItemSchema>;

export const SessionListPageSchema = z.strictObject({ items: z.array(SessionItemSchema), nextOffset });
export type SessionListPageSchema = z.output<typeof SessionListPageSchema>;

export const SessionCleanupSchema = z.strictObject({ moved: z.int(), purged: z.int() });
export type SessionCleanupSchema = z.output<typeof SessionCleanupSchema>;

const usersOnly = { refuse: 'Conversation selection and retention belong to the user application.' } as const;

export const sessions = {
  'sessions.read': {
    summary:
      "Read the visible transcript of an Agent's selected conversation in bounded pieces, with a revision of its content. No tool and no model is called.",
    mutation: false,
    agents: usersOnly,
    shows: 'conversations',
    needs: ['workspace'],
    input: SessionReadSchema,
    reply: SessionPageSchema,
    errors: [],
    examples: [],
  },
  'sessions.list': {
    summary:
      'List five recent conversations of an Agent, or those in whose retained text a query is found. The search is local: no model is asked.',
    mutation: false,
    agents: usersOnly,
    shows: 'conversations',
    patience: LONG_WAIT_MS, // a search reads them all
    needs: ['workspace'],
    input: SessionListSchema,
    reply: SessionListPageSchema,
    errors: [],
    examples: [`ruruvevev call sessions.list '{"agentId":"dar-idovad"}'`],
  },
  'sessions.select': {
    summary: 'Select a retained conversation, which the next message to the idle Agent continues. No work is started.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs: ['workspace'],
    tells: 'session',
    input: selected,
    reply: selected,
    errors: [],
    examples: [],
  },
  'sessions.restore': {
    summary: 'Bring a conversation back from the trash and protect it from automatic cleanup.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs: ['workspace'],
    input: selected,
    reply: z.strictObject({ restored: z.boolean() }),
    errors: [],
    examples: [],
  },
  'sessions.cleanup': {
    summary:
      'Move old conversations of an idle Agent to the trash, and delete those that have been there for 30 days. Only empty ones and scheduled ones that succeeded are old enough ever; execution evidence and outputs stay.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs: ['workspace'],
    input: z.strictObject({ agentId }),
    reply: SessionCleanupSchema,
    errors: [],
    examples: [],
  },
  'agents.session': {
    summary:
      'Identify the conversation that the next message to an Agent continues, without reading its history. Null means that there is none.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    needs: ['workspace', 'selections'],
    input: AgentStateInputSchema,
    reply: AgentSessionSchema,
    errors: [],
    examples: [`ruruvevev call agents.session '{"agentId":"dar-idovad"}'`],
  },
  'agents.newSession': {
    summary: 'Start an empty conversation with an idle Agent. Earlier conversations and working files stay on disk.',
    mutation: true,
    changes: 'agent',
    agents: 'allowed',
    shows: 'nothing',
    needs: ['workspace', 'selections'],
    tells: 'session',
    input: NewSessionInputSchema,
    reply: NewSessionSchema,
    errors: [],
    examples: [`ruruvevev call agents.newSession '{"agentId":"dar-idovad"}'`],
  },
} as const satisfies Family;
