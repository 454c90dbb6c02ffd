import type { FeedbackCapabilitySchema, RegimeTagSchema } from '../../../contracts/improvement/diagnosis.js';
import type { EvolveObservationSchema } from '../../../contracts/improvement/observation.js';
import type { InMemoryAgentWorkspace } from './agent-workspace.js';
import { proposalIn } from './readers/proposals.js';
import { roundedRate } from './values.js';

type Observations = readonly EvolveObservationSchema[];

/** Feedback that says nothing at all. */
const isMaskedObservation = ({ feedback: { score, detail, success } }: EvolveObservationSchema): boolean =>
  score === 0 && detail === '' && !success;

export const hasClaims = ({ feedback: { raw } }: EvolveObservationSchema): boolean =>
  Array.isArray(raw.per_claim) && raw.per_claim.length > 0;

export function detectRegime(
  capability: FeedbackCapabilitySchema,
  observations: Observations,
  workspace: InMemoryAgentWorkspace,
): RegimeTagSchema {
  const isUsable = observations.length === 0 || !observations.every(isMaskedObservation);
  const successes = observations.filter(({ feedback }) => feedback.success).length;
  return {
    has_pass_fail: capability.has_pass_fail && isUsable,
    has_partial_score: capability.has_partial_score && isUsable,
    has_per_claim: capability.has_per_claim && isUsable && observations.some(hasClaims),
    has_per_test: capability.has_per_test && isUsable,
    has_solver_proposal: observations.some((observation) => proposalIn(observation) !== ''),
    has_drafts: workspace.listDrafts().length > 0,
    has_binary_verifier: capability.has_pass_fail && isUsable && successes > 0,
    judge_available: capability.judge_available,
    pass_rate: isUsable && observations.length > 0 ? roundedRate(successes / observations.length) : null,
    patterns: [],
  };
}
