import { z } from 'zod';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import type { ImprovementSummarySchema } from '../../contracts/improvement/improvement.js';
import { wayBackFrom } from '../../contracts/improvement/way-back.js';
import { GitCommitSchema, HarnessStateSchema } from './agent-git-revisions.js';

const fields = {
  id: UuidSchema,
  agentId: z.string(),
  summary: z.string(),
  reason: z.string().optional(),
  createdAt: z.string(),
  baseRevision: z.number(),
  definitionVersion: z.number().nullable(),
  /** What was active when the change was prepared. */
  beforeActiveId: UuidSchema.nullable(),
  beforeHadOverride: z.boolean(),
  beforeHash: z.string(),
  afterHash: z.string(),
  changedFields: z.array(z.string()),
  changedResources: z.array(z.string()),
  trialPrompt: z.string().nullable(),
  /** The latest, oldest first. */
  trialExecutionIds: z.array(UuidSchema).default([]),
};

/** A change of an agent as it is kept. Both versions of the agent are commits. */
export const GitProposalSchema = z.strictObject({
  ...fields,
  storage: z.literal('git'),
  beforeCommit: GitCommitSchema,
  afterCommit: GitCommitSchema,
});
export type Proposal = z.output<typeof GitProposalSchema>;

/** The form in which the versions stand in the record itself, until somebody reads it. */
export const ProposalSchema = z.strictObject({ ...fields, before: HarnessStateSchema, after: HarnessStateSchema });
export type InlineProposal = z.output<typeof ProposalSchema>;

/** Where among its versions the agent stands now. */
export const placeOf = (agent: AgentRecordSchema) => ({
  baseRevision: agent.revision,
  definitionVersion: agent.definitionVersion,
  beforeActiveId: agent.activeImprovementId ?? null,
  beforeHadOverride: agent.harnessResources !== undefined,
});

/**
 * What the user sees of a change, as things stand with the agent now. `beforeCommit` is the agent before it was ever improved:
 * what a way back leads away from is no such version.
 */
export function proposalSummary(agent: AgentRecordSchema, proposal: Proposal): ImprovementSummarySchema {
  const { id, agentId, summary, createdAt, baseRevision, changedFields, changedResources } = proposal;
  const history = agent.improvementHistory ?? [];
  const own = history.filter((entry) => entry.id === id);
  const active = agent.activeImprovementId === id;
  const isFirst = history.find(({ action }) => action === 'apply')?.id === id;
  const passed = own.at(-1)?.action === 'rollback' ? 'rolled-back' : own.length > 0 ? 'superseded' : 'prepared';
  return {
    id,
    agentId,
    summary,
    createdAt,
    status: active ? 'applied' : passed,
    active,
    baseRevision,
    currentRevision: agent.revision,
    changedFields,
    changedResources,
    hasTrial: !!proposal.trialPrompt,
    trialExecutionIds: proposal.trialExecutionIds,
    appliedCommit: own.findLast(({ action }) => action === 'apply')?.commit ?? null,
    beforeCommit: isFirst && !wayBackFrom(summary) ? proposal.beforeCommit : null,
  };
}
