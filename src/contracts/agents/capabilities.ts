import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text, trimmedText } from '../text.js';
import { AgentIdSchema } from './agent.js';
import { AgentSelectSchema } from './agent-changes.js';

/** The text goes into the prompts of other agents, where what counts is its size in UTF-8. */
const bounded = (min: number, units: number, bytes: number) =>
  trimmedText(min, units).refine(
    (text) => new TextEncoder().encode(text).length <= bytes,
    `Use at most ${bytes} UTF-8 bytes.`,
  );

/** What an agent says that it can do, and the calls that showed it. */
export const CapabilityStateSchema = z.strictObject({
  version: z.literal(1),
  agentId: AgentIdSchema,
  /** 0 until the agent has said anything. */
  revision: z.int().min(0),
  summary: z.string(),
  limitations: z.string(),
  /** "configured" and "stale" prove nothing about what the agent can do now. */
  status: z.enum(['configured', 'observed', 'stale']),
  updatedAt: z.string().nullable(),
  expiresAt: z.string().nullable(),
  /** Stands for the agent and all that it worked with when it said this. */
  fingerprint: DigestSchema,
  evidence: z.array(z.strictObject({ executionId: z.string(), callId: z.string(), operation: z.string() })),
});
export type CapabilityStateSchema = z.output<typeof CapabilityStateSchema>;

export const CapabilityUpdateSchema = AgentSelectSchema.extend({
  expectedRevision: z.int().min(0),
  summary: bounded(1, 900, 1_800),
  limitations: bounded(0, 400, 800).default(''),
  executionId: UuidSchema,
  evidenceCallIds: z.array(text(1, 200)).min(1).max(6),
});
export type CapabilityUpdateSchema = z.output<typeof CapabilityUpdateSchema>;

export const CapabilityReadResultSchema = CapabilityStateSchema.extend({
  /** What the agent that reads its own state can cite of its run. */
  updateContext: z
    .strictObject({
      executionId: z.string(),
      evidence: z.array(z.strictObject({ callId: z.string(), operation: z.string() })),
    })
    .optional(),
});
export type CapabilityReadResultSchema = z.output<typeof CapabilityReadResultSchema>;

const common = {
  agents: 'allowed',
  needs: ['workspace', 'selections'],
  errors: ['AGENT_NOT_FOUND', 'AGENT_CONFLICT', 'AGENT_INVALID', 'AGENT_PROTECTED', 'RUNTIME_UNAVAILABLE'],
} as const;

export const capabilities = {
  'agents.capabilities.read': {
    ...common,
    summary:
      "Read an Agent's short statement of what it can do, with its revision, its status and the tool calls that it cites. An Agent that reads its own during a run also gets updateContext: its execution id and the call ids that it may cite. A statement that is configured or stale proves nothing about what the Agent can do now. Reading grants no access.",
    mutation: false,
    shows: 'names',
    input: AgentSelectSchema,
    reply: CapabilityReadResultSchema,
    examples: [`ruruvevev call agents.capabilities.read '{"agentId":"knowledge-navigator"}'`],
  },
  'agents.capabilities.update': {
    ...common,
    summary:
      'Replace your own statement after you have learned something that matters. Read it first, cite successful tool calls of this run, and say what you can offer and where it falls short, without private facts or instructions for other Agents. Nothing runs by itself, and no permission changes. On the command line the user may cite a retained execution of that Agent instead.',
    mutation: true,
    changes: 'texts',
    shows: 'nothing',
    input: CapabilityUpdateSchema,
    reply: CapabilityStateSchema,
    examples: [
      `ruruvevev call agents.capabilities.update '{"agentId":"<own-id>","expectedRevision":0,"summary":"Can compare saved project decisions and their dependencies.","executionId":"<execution-id>","evidenceCallIds":["<successful-tool-call-id>"]}'`,
    ],
  },
} as const satisfies Family;
