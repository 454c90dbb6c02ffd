import type { AgentResources } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { hasRepeats } from '../../contracts/identifiers.js';
import type { EvaluationPlanSchema } from '../../contracts/improvement/evaluation.js';
import type { EvaluationPlannedSchema, ProfilesSchema } from '../../contracts/improvement/evaluations.js';
import { Refusal } from '../../contracts/operation.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';
import type { SettingsStore } from '../../settings/service.js';
import { caseOf, RETIRED } from './cases.js';

export interface PlanServices {
  readonly store: Pick<SettingsStore, 'get'>;
  readonly resources: Pick<AgentResources, 'own'>;
  /** Tells every state of the configured models from others. */
  readonly modelsHash: () => Promise<string>;
  /** Names all the code that has a part in the result. */
  readonly applicationVersion: string;
}

/** The agent as it is tried, whatever becomes of it meanwhile. */
export interface TriedAgent {
  readonly agent: AgentRecordSchema;
  readonly resources: ReadonlyMap<string, string>;
}

/** All that the results of a plan would depend on, as it is now. */
export interface Capture extends Pick<EvaluationPlannedSchema, 'fingerprint' | 'resourceHash' | 'profiles'> {
  readonly tried: TriedAgent;
}

export class EvaluationPlans {
  constructor(private readonly services: PlanServices) {}

  async capture(input: EvaluationPlanSchema): Promise<Capture> {
    const { store, resources: files, modelsHash, applicationVersion } = this.services;
    const { agent, resources } = await files.own(input.agentId);
    if (agent.revision !== input.expectedRevision) {
      throw new Refusal('AGENT_CONFLICT', 'Agent revision changed; inspect and plan again.');
    }
    const { modelProfiles } = store.get();
    const profiles: ProfilesSchema = Object.fromEntries(input.tiers.map((tier) => [tier, modelProfiles[tier]]));
    const sorted = [...resources].sort(([left], [right]) => compareTexts(left, right));
    const resourceHash = sha256(JSON.stringify(sorted));
    const { icon: _, directory: __, ...configured } = agent; // an agent stays the same under another picture, or elsewhere
    const decisive = {
      runtimeConfigurationHash: await modelsHash(),
      agent: configured,
      resourceHash,
      profiles,
      input,
      applicationVersion,
      cases: input.caseIds.map(caseOf),
    };
    const fingerprint = sha256(JSON.stringify(decisive));
    return { tried: { agent, resources }, fingerprint, resourceHash, profiles };
  }

  /** What would run, and what stands in its way. Asks no model. */
  async plan(input: EvaluationPlanSchema): Promise<EvaluationPlannedSchema> {
    const { tried, ...captured } = await this.capture(input);
    const blockers = blockersOf(tried.agent, input);
    return {
      ...input,
      ...captured,
      valid: blockers.length === 0,
      blockers,
      trials: trialsOf(input),
      providerUsage:
        'Explicit start makes real provider requests and may incur charges. Only selected profiles run. Skip by not starting; cancel with evaluations.cancel. No model is switched.',
      limitations:
        'Selected fixture tasks only; applicability to a user Agent must be confirmed from its purpose. External inputs/Bash are blocked. Small samples are preliminary; unknown costs remain unknown.',
    };
  }
}

export const trialsOf = ({ caseIds, tiers, repetitions }: EvaluationPlanSchema): number =>
  caseIds.length * tiers.length * repetitions;

function blockersOf({ id, ownership, bash, inputs }: AgentRecordSchema, plan: EvaluationPlanSchema): string[] {
  const { caseIds, tiers } = plan;
  const kind = ownership === 'user' ? 'user' : id;
  const isDouble = hasRepeats(caseIds) || hasRepeats(tiers);
  const blockers: readonly [when: boolean, text: string][] = [
    [caseIds.includes(RETIRED), 'Preference memory is unavailable; this historical case cannot run.'],
    [bash, 'Bash evaluation requires explicit external-effect isolation; this suite does not provide it.'],
    [inputs.length > 0, 'Selected external inputs have no approved fixture mapping; user inputs will not be read.'],
    [isDouble, 'Duplicate cases/profiles are not allowed; use repetitions for repeated trials.'],
    ...caseIds.map((caseId): [boolean, string] => [
      !caseOf(caseId).agents.includes(kind),
      `${caseId} does not apply to this Agent.`,
    ]),
  ];
  return blockers.flatMap(([applies, text]) => (applies ? [text] : []));
}
