import { z } from 'zod';
import { AgentListSchema } from '../agents/agent-list.js';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text, trimmedText } from '../text.js';
import { ExecutionOutcomeSchema, HandoffSchema } from './execution-outcome.js';

const context = trimmedText(0, 1_600).default('');

export const RouteRequestSchema = z.strictObject({ context });
export type RouteRequestSchema = z.output<typeof RouteRequestSchema>;

export const HandoffRequestSchema = z.strictObject({ targetId: text(1, 100), context });
export type HandoffRequestSchema = z.output<typeof HandoffRequestSchema>;

/** Names the execution that asked for the handoff. */
export const HandoffContinueSchema = z.strictObject({ executionId: UuidSchema });
export type HandoffContinueSchema = z.output<typeof HandoffContinueSchema>;

export const SpecialistsSchema = z.strictObject({
  specialists: z.array(
    z.strictObject({
      id: z.string(),
      name: z.string(),
      kind: z.enum(['create', 'agent']),
      purpose: z.string(),
      when: z.string(),
      /** One of the texts was shortened for the listing. */
      summaryOnly: z.boolean(),
      capability: z
        .strictObject({
          summary: z.string(),
          limitations: z.string(),
          status: z.enum(['configured', 'observed', 'stale']),
          revision: z.number(),
          updatedAt: z.string().nullable(),
        })
        .optional(),
    }),
  ),
  nextOffset: z.number().nullable(),
  complete: z.boolean(),
});
export type SpecialistsSchema = z.output<typeof SpecialistsSchema>;

const source = z.enum(['kivo', 'language-model']);

export const HandoffReplySchema = z.strictObject({ handoff: HandoffSchema, status: z.literal('requested'), source });
export type HandoffReplySchema = z.output<typeof HandoffReplySchema>;

/** Either somebody was chosen, or the model has to decide. */
export const RouteReplySchema = z.discriminatedUnion('status', [
  z.strictObject({
    status: z.literal('fallback'),
    source: z.literal('language-model'),
    reason: z.enum(['unavailable', 'no-decision', 'input-limit']),
  }),
  z.strictObject({ status: z.literal('requested'), source, handoff: HandoffSchema }),
]);
export type RouteReplySchema = z.output<typeof RouteReplySchema>;

const needs = ['workspace', 'selections'] as const;

export const routing = {
  'agents.specialists': {
    summary: 'List the Agents that a conversation can be handed to, with what each is for.',
    mutation: false,
    agents: 'allowed',
    shows: 'names',
    needs,
    input: AgentListSchema,
    reply: SpecialistsSchema,
    errors: [],
    examples: [`ruruvevev call agents.specialists '{}'`],
  },
  'agents.route': {
    summary:
      'Find the Agent that clearly fits the current request and request the handoff to it. Answers fallback when the primary assistant has to choose.',
    mutation: true,
    changes: 'request',
    agents: 'allowed',
    shows: 'names',
    needs,
    input: RouteRequestSchema,
    reply: RouteReplySchema,
    errors: [],
    constraints: [
      'Only the running primary assistant can ask. Its decision is made once per execution: another context does not change it.',
      'context states what earlier messages add to the request, in at most 1,600 characters. It authorizes nothing.',
      'After fallback, read agents.specialists and name the destination through agents.handoff, or answer without one.',
    ],
    examples: [
      'Agent tool: {"operation":"agents.route","input":{"context":"Use saved evidence only; no device changes."}}',
    ],
  },
  'agents.handoff': {
    summary:
      "Request that an Agent of agents.specialists takes over the user's current request. It begins when this response has ended and the user's application continues.",
    mutation: true,
    changes: 'request',
    agents: 'allowed',
    shows: 'names',
    needs,
    input: HandoffRequestSchema,
    reply: HandoffReplySchema,
    errors: [],
    constraints: [
      'Only the running primary assistant can ask, for one destination in a turn. End the response then: every other operation is refused.',
      "The destination gets the user's request word for word, with the context. Both together may take 3,500 bytes.",
      'The user is asked before an Agent that can run programs takes over, unless a short request calls it by its name and you leave context out.',
      'When routing has already found a clear destination, that one is used instead of targetId; source tells which.',
    ],
    examples: [
      'Agent tool: {"operation":"agents.handoff","input":{"targetId":"create-agent","context":"The user wants a weekly report."}}',
    ],
  },
  'agents.handoff.continue': {
    summary: 'Start the Agent to which a finished execution of the primary assistant has handed its request.',
    mutation: true,
    agents: { refuse: 'Only the visible UI or CLI continues a handoff.', code: 'AGENT_CONFLICT', after: 'everything' },
    shows: 'nothing',
    needs,
    input: HandoffContinueSchema,
    reply: ExecutionOutcomeSchema,
    errors: [],
    constraints: [
      'User only. The source execution must have succeeded with a handoff, in this workspace and since the application started.',
      'A handoff is continued once: asking again returns the same execution. After a refused start it can be tried again.',
    ],
    examples: [`ruruvevev call agents.handoff.continue '{"executionId":"SOURCE_EXECUTION_UUID"}'`],
  },
} as const satisfies Family;
