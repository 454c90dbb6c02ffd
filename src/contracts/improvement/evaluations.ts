import { z } from 'zod';
import { ModelProfileSchema, ModelTierSchema } from '../models/provider.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import {
  CaseId,
  CaseOutcomeSchema,
  EvaluationPlanSchema,
  EvaluationSelectSchema,
  EvaluationStartSchema,
} from './evaluation.js';

export const CaseSummarySchema = z.strictObject({
  id: CaseId,
  version: z.literal(1),
  category: z.string(),
  /** Whether it is worth running for a first picture. */
  baseline: z.boolean(),
  summary: z.string(),
  /** The agents that it fits: system agents by their id, and "user" for all others. */
  agents: z.array(z.string()),
});
export type CaseSummarySchema = z.output<typeof CaseSummarySchema>;

export const CaseSchema = CaseSummarySchema.extend({
  provenance: z.string(),
  expected: z.string(),
  prerequisites: z.string(),
});
export type CaseSchema = z.output<typeof CaseSchema>;

const ProfilesSchema = z.partialRecord(ModelTierSchema, ModelProfileSchema);
export type ProfilesSchema = z.output<typeof ProfilesSchema>;

export const EvaluationPlannedSchema = EvaluationPlanSchema.extend({
  /** Stands for everything that the result would depend on. */
  fingerprint: z.string(),
  resourceHash: z.string(),
  profiles: ProfilesSchema,
  valid: z.boolean(),
  blockers: z.array(z.string()),
  trials: z.int(),
  providerUsage: z.string(),
  limitations: z.string(),
});
export type EvaluationPlannedSchema = z.output<typeof EvaluationPlannedSchema>;

const RunStatusSchema = z.enum(['running', 'completed', 'cancelled', 'interrupted', 'failed']);

/** What is kept of one run, and is the receipt of its start. */
export const ReportSchema = z.strictObject({
  version: z.literal(1),
  id: z.uuid(),
  requestHash: z.string(),
  keyHash: z.string(),
  plan: EvaluationPlanSchema,
  fingerprint: z.string(),
  resourceHash: z.string(),
  profiles: ProfilesSchema,
  applicationVersion: z.string(),
  status: RunStatusSchema,
  createdAt: z.string(),
  endedAt: z.string().nullable(),
  outcomes: z.array(CaseOutcomeSchema).max(27),
});
export type ReportSchema = z.output<typeof ReportSchema>;

export const EvaluationSummary = z.strictObject({
  id: z.string(),
  agentId: z.string(),
  status: RunStatusSchema,
  createdAt: z.string(),
  endedAt: z.string().nullable(),
  completedTrials: z.int(),
  plannedTrials: z.int(),
  /** What was tried is no longer what there is. */
  stale: z.boolean(),
});
export type EvaluationSummary = z.output<typeof EvaluationSummary>;

/** The outcomes of one case with one profile. */
export interface MatrixRow extends Pick<CaseOutcomeSchema, 'tier' | 'caseId' | 'durationMs' | 'cost' | 'tokens'> {
  readonly attempts: number;
  readonly passed: number;
  readonly failed: number;
  readonly blockedOrIncomplete: number;
  readonly measuredSuccessRate: number | null;
  readonly recommendation: string;
}

const end = { nextOffset: z.int().nullable(), complete: z.boolean() };

export const EvaluationPageSchema = z.strictObject({ id: z.string(), content: z.string(), ...end, hash: z.string() });
export type EvaluationPageSchema = z.output<typeof EvaluationPageSchema>;

export const EvaluationHistorySchema = z.strictObject({ reports: z.array(EvaluationSummary), ...end });
export type EvaluationHistorySchema = z.output<typeof EvaluationHistorySchema>;

const offset = z.int().min(0).default(0);

const constraints = [
  'Optional setup/on-demand evaluation only. Select Agent, current revision, applicable case IDs, profiles and repetitions. plan/validate make no provider requests. start requires providerUsageApproved:true, expectedFingerprint from plan, and envelope idempotencyKey; changed Agent/resources/profile/plan conflicts. Retry receipts survive restart; no automatic rerun or model switching.',
  'Fixture-only scope: no VOPRA, external inputs, Bash, workspace/profile changes or recursive evaluations. Unsupported prerequisites are blocked. User Agent case relevance requires explicit selection; captured instructions/skills/tool policy/task configuration are attributed, with an explicit fixture activation task. Models run only for selected profiles (real provider charges may apply).',
  'At most 3 cases x 3 profiles x 3 repetitions; 100 reports per workspace, no automatic eviction. Outcomes retain all attempts with independent checks and unclassified task failures separated from product/setup/service/cancellation. Unknown token/cost data stays null. Reports store configuration hashes, not raw resource contents or transcripts; disposable fixture data is cleaned.',
  'result returns up to 1000 UTF-16 code units per page, nextOffset/complete/hash; pass expectedHash to reject inconsistent pages. history returns five reports per page. A running report without a live runner after restart is interrupted, never automatically resumed. A completed lifecycle can contain failed or blocked trials. Small samples do not establish general reliability.',
];

const common = <Id extends string>(id: Id) =>
  ({
    agents: 'allowed',
    shows: 'nothing',
    errors: ['AGENT_INVALID', 'AGENT_CONFLICT', 'AGENT_NOT_FOUND', 'AGENT_STORAGE_FAILED', 'RUNTIME_UNAVAILABLE'],
    constraints,
    examples: [
      `Discover ${id} input with voprascli operations describe ${id} --section input; use voprascli call with those exact fields.`,
    ],
  }) as const;
const read = <Id extends string>(id: Id) => ({ ...common(id), mutation: false }) as const;
const change = <Id extends string>(id: Id) => ({ ...common(id), mutation: true, changes: 'own' }) as const;

/** Agents do known tasks in a copy of the application that is thrown away. */
export const evaluations = {
  'evaluations.cases': {
    ...read('evaluations.cases'),
    summary: 'Discover versioned capability case summaries and applicability.',
    input: z.strictObject({}),
    reply: z.strictObject({ cases: z.array(CaseSummarySchema) }),
  },
  'evaluations.case': {
    ...read('evaluations.case'),
    summary: "Read one case's provenance, prerequisites and independent expected outcomes.",
    input: z.strictObject({ caseId: CaseId }),
    reply: CaseSchema,
  },
  'evaluations.plan': {
    ...read('evaluations.plan'),
    summary:
      'Preview selected Agent/task/profile trials, immutable fingerprint, prerequisites and provider usage without running models.',
    input: EvaluationPlanSchema,
    reply: EvaluationPlannedSchema,
  },
  'evaluations.validate': {
    ...read('evaluations.validate'),
    summary: 'Validate an evaluation plan using the same rules as start.',
    input: EvaluationPlanSchema,
    reply: EvaluationPlannedSchema,
  },
  'evaluations.start': {
    ...change('evaluations.start'),
    changes: 'agent',
    takes: 'test',
    summary: 'Explicitly run the approved plan with real providers in disposable isolation; retry-safe start.',
    repeat: 'receipted',
    input: EvaluationStartSchema,
    reply: EvaluationSummary,
  },
  'evaluations.status': {
    ...read('evaluations.status'),
    summary: 'Inspect lifecycle progress and configuration staleness; completion is not correctness.',
    input: EvaluationSelectSchema,
    reply: EvaluationSummary,
  },
  'evaluations.result': {
    ...read('evaluations.result'),
    summary: 'Read bounded sanitized report pages with every attempt and task/profile evidence matrix.',
    input: EvaluationSelectSchema.extend({ offset, expectedHash: z.string().length(64).optional() }),
    reply: EvaluationPageSchema,
  },
  'evaluations.history': {
    ...read('evaluations.history'),
    summary: 'List retained evaluation reports for this Agent in the selected workspace.',
    input: z.strictObject({ agentId: z.string().min(1).max(80), offset }),
    reply: EvaluationHistorySchema,
  },
  'evaluations.cancel': {
    ...change('evaluations.cancel'),
    changes: 'user',
    summary: 'Cancel remaining trials and await isolated fixture cleanup, preserving measured attempts.',
    patience: LONG_WAIT_MS,
    input: EvaluationSelectSchema,
    reply: EvaluationSummary,
  },
} as const satisfies Family;
