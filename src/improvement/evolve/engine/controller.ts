import type { FeedbackCapabilitySchema, RegimeTagSchema } from '../../../contracts/improvement/diagnosis.js';
import { OPERATORS, type OperatorName } from './operators.js';
import { type Scope, scopeGrants } from './scope.js';
import type { ReaderName } from './signals.js';

/** Readers, operators and a verifier, in the order in which they run. */
export interface EnginePlan {
  readonly readers: ReaderName[];
  readonly operators: OperatorName[];
  readonly verifier: 'NoVerify';
  readonly artifact_scope: Scope;
  readonly reason_trace: string[];
}

/** The plan for the best feedback that there is. */
export function choosePlan(regime: RegimeTagSchema, capability: FeedbackCapabilitySchema): EnginePlan {
  if (regime.has_per_claim) return perClaimPlan();
  if (regime.has_solver_proposal && capability.solver_may_propose) {
    return buildPlan({
      readers: ['PassFailReader', 'ProposalReader'],
      operators: ['WriteEpisodicMemory', 'SkillCurator'],
      artifact_scope: { skills: 'rw', memory: 'append' },
      reason_trace: ['matched: solver_proposal regime'],
    });
  }
  if (regime.has_drafts) {
    return buildPlan({
      readers: ['PassFailReader', 'DraftReader', 'TrajectoryCompressor'],
      operators: ['LLMBashEvolve'],
      artifact_scope: { skills: 'rw', prompts: 'rw' },
      reason_trace: ['matched: drafts regime'],
    });
  }
  return regime.has_binary_verifier
    ? buildPlan({
        readers: ['PassFailReader', 'TrajectoryCompressor'],
        operators: ['LLMBashEvolve'],
        artifact_scope: { skills: 'rw' },
        reason_trace: ['default: minimal llm_bash recipe'],
      })
    : buildPlan({
        readers: ['TrajectoryCompressor', 'LLMJudgeReader'],
        operators: ['LLMBashEvolve'],
        artifact_scope: { skills: 'rw' },
        reason_trace: ['matched: trajectory_only regime'],
      });
}

function perClaimPlan(): EnginePlan {
  const isBlank = process.env.MCP_BLANK_SKILL_ONLY_EVOLVE === '1';
  return buildPlan({
    readers: ['PassFailReader', 'ClaimReader', 'PatternDetector', 'ClaimTypeAnalyzer', 'ScoreCurveReader'],
    operators: ['FixHallucinations', ...(isBlank ? [] : ['AutoSeedSkills' as const]), 'LLMBashEvolve', 'SanityCheck'],
    artifact_scope: { prompts: 'rw', skills: 'rw', memory: 'append' },
    reason_trace: [
      'matched: per_claim regime',
      ...(isBlank ? ['MCP_BLANK_SKILL_ONLY_EVOLVE=1: dropped AutoSeedSkills'] : []),
    ],
  });
}

/** No plan may change tools, and none names an operator that could do nothing. */
function buildPlan({ operators, artifact_scope, ...plan }: Omit<EnginePlan, 'verifier'>): EnginePlan {
  const scope: Scope = { ...artifact_scope, tools: 'ro' };
  const canWrite = (name: OperatorName) => OPERATORS[name].WRITES.some((family) => scopeGrants(scope, family));
  const { readers, reason_trace } = plan;
  return { readers, operators: operators.filter(canWrite), verifier: 'NoVerify', artifact_scope: scope, reason_trace };
}
