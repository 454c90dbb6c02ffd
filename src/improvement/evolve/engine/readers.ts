import { analyzeClaimTypes } from './readers/claim-types.js';
import { readClaims } from './readers/claims.js';
import { judgeOutcomes, readOutcomes } from './readers/outcomes.js';
import { detectPatterns } from './readers/patterns.js';
import { readProposals } from './readers/proposals.js';
import { compressTrajectories } from './readers/trajectories.js';
import type { StepContext } from './signals.js';

/** Each reader turns the evidence into a signal, and changes nothing. */
export const READERS = {
  PassFailReader: readOutcomes,
  ClaimReader: readClaims,
  PatternDetector: detectPatterns,
  ClaimTypeAnalyzer: analyzeClaimTypes,
  /** No scores are kept from one request to the next. */
  ScoreCurveReader: () => ({ scores: [] as number[], n_cycles: 0, latest: null, best: null }),
  ProposalReader: readProposals,
  DraftReader: ({ workspace }: Pick<StepContext, 'workspace'>) => {
    const drafts = workspace.listDrafts();
    return { drafts, n_drafts: drafts.length };
  },
  LLMJudgeReader: judgeOutcomes,
  TrajectoryCompressor: compressTrajectories,
};
