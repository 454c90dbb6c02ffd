import { z } from 'zod';
import { agentErrors } from '../agents/agents.js';
import { ExecutionOutcomeSchema } from '../executions/execution-outcome.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { ImprovementEvolvedSchema, ImprovementEvolveSchema } from './evolution.js';
import {
  ImprovementChangeSchema,
  ImprovementHistorySchema,
  ImprovementInspectSchema,
  ImprovementListSchema,
  ImprovementPrepareSchema,
  ImprovementRestoreSchema,
  ImprovementSummarySchema,
} from './improvement.js';

const end = { nextOffset: z.int().nullable(), complete: z.boolean() };

export const ImprovementPageSchema = z.strictObject({ improvements: z.array(ImprovementSummarySchema), ...end });
export type ImprovementPageSchema = z.output<typeof ImprovementPageSchema>;

/** A part of a text in JSON. */
export const ImprovementTextSchema = z.strictObject({ content: z.string(), sha256: z.string(), ...end });
export type ImprovementTextSchema = z.output<typeof ImprovementTextSchema>;

export const ImprovementRestoredSchema = z.strictObject({
  agentId: z.string(),
  revision: z.number(),
  /** The new version, and the one that it is a copy of. */
  commit: z.string(),
  restoredCommit: z.string(),
});
export type ImprovementRestoredSchema = z.output<typeof ImprovementRestoredSchema>;

const common = {
  agents: 'allowed',
  shows: 'texts',
  needs: ['workspace', 'selections'],
  errors: [...agentErrors, 'EXECUTION_BUSY'],
  examples: [],
} as const;
const read = { ...common, mutation: false } as const;
const change = { ...common, mutation: true, changes: 'texts' } as const;
/** The agent is another one afterwards. */
const replace = { ...change, replacesAgent: true, tells: 'changed' } as const;

export const improvements = {
  'agents.improvements.prepare': {
    ...change,
    summary:
      'Save a reviewable before/after Agent improvement without changing the active Agent. System overrides support instructions/skills/scripts and profile only; account grants are excluded.',
    agents: { refuse: 'Prepare reviewed improvements from the application or Create agent.' },
    input: ImprovementPrepareSchema,
    reply: ImprovementSummarySchema,
  },
  'agents.improvements.list': {
    ...read,
    summary: 'List durable improvement proposals and active/rollback status for an Agent.',
    input: ImprovementListSchema,
    reply: ImprovementPageSchema,
  },
  'agents.improvements.inspect': {
    ...read,
    summary: 'Read the exact proposed configuration/resource changes and trial prompt in bounded pages.',
    input: ImprovementInspectSchema,
    reply: ImprovementTextSchema,
  },
  'agents.improvements.apply': {
    ...replace,
    summary:
      'Atomically apply the reviewed proposal after checking revision and full resource/configuration fingerprint; retain its before version.',
    input: ImprovementChangeSchema,
    reply: ImprovementSummarySchema,
  },
  'agents.improvements.rollback': {
    ...replace,
    summary:
      "Restore the active improvement's captured configuration and resources. Reject intervening edits. Does not undo outputs, history or external effects.",
    input: ImprovementChangeSchema,
    reply: ImprovementSummarySchema,
  },
  'agents.improvements.trial': {
    ...change,
    changes: 'work',
    summary:
      "User only: run the active unchanged proposal's reviewed trial prompt with no managed accounts selected. Trial may have effects described in its prompt.",
    agents: {
      refuse: 'The user starts target trials; applying an improvement does not authorize replaying external actions.',
    },
    shows: 'work',
    patience: LONG_WAIT_MS,
    input: ImprovementChangeSchema,
    reply: ExecutionOutcomeSchema,
  },
  'agents.improvements.history': {
    ...read,
    summary:
      'Read one applied Git commit and its parent, including change explanation and reason, in bounded pages. Omit commit for current version; follow parent for earlier versions.',
    input: ImprovementHistorySchema,
    reply: ImprovementTextSchema,
  },
  'agents.improvements.restore': {
    ...replace,
    summary:
      "Restore a chosen commit from this Agent's applied Git history and create a new explained commit. User only; rejects intervening uncommitted changes.",
    input: ImprovementRestoreSchema,
    reply: ImprovementRestoredSchema,
  },
  'agents.improvements.evolve': {
    ...replace,
    summary:
      "Run High profile improvement against an Agent's execution observations and complete instructions/skills. Reject workspace or resource changes during the request, more than 64,000 editable input characters, or more than 20 changed files / 16,000 characters per replacement. Return before/after structural scores and an optional applied Git commit; actual task performance still requires a run.",
    errors: [...common.errors, 'RUNTIME_UNAVAILABLE'],
    patience: LONG_WAIT_MS,
    input: ImprovementEvolveSchema,
    reply: ImprovementEvolvedSchema,
  },
} as const satisfies Family;
