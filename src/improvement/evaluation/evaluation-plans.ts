import type { AgentResources } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { hasRepeats } from '../../contracts/identifiers.js';
import type { EvaluationPlanSchema } from '../../contracts/improvement/evaluation.js';
import type { EvaluationPlannedSchema, ProfilesSchema } from '../../contracts/improvement/evaluations.js';
import { Refusal } from '../../contracts/operation.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';
import type { Providers } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import { caseOf, RETIRED } from './cases.js';

export interface PlanServices {
  readonly store: Pick<SettingsStore, 'get'>;
  readonly resources: Pick<AgentResources, 'own'>;
  readonly catalog: Pick<Providers['catalog'], 'destination'>;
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

  async capture({ expectedRevision, ...input }: EvaluationPlanSchema): Promise<Capture> {
    const { store, resources: files, modelsHash, applicationVersion } = this.services;
    const { agent, resources } = await files.own(input.agentId);
    const { modelProfiles } = store.get();
    const profiles: ProfilesSchema = Object.fromEntries(input.tiers.map((tier) => [tier, modelProfiles[tier]]));
    const sorted = [...resources].sort(([left], [right]) => compareTexts(left, right));
    const resourceHash = sha256(JSON.stringify(sorted));
    const decisive = {
      runtimeConfigurationHash: await modelsHash(),
      agent: configurationOf(agent),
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
    if (tried.agent.revision !== input.expectedRevision) {
      throw new Refusal('AGENT_CONFLICT', 'Agent revision changed; inspect and plan again.');
    }
    const blockers = [...blockersOf(tried.agent, input), ...(await this.#unsafeModels(tried.agent, captured.profiles))];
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

  /** The copy knows of no accounts, and would show any model what the agent goes by. */
  async #unsafeModels({ connectionSources }: AgentRecordSchema, profiles: ProfilesSchema): Promise<string[]> {
    const blockers: string[] = [];
    for (const [tier, { provider, model }] of connectionSources?.length ? Object.entries(profiles) : []) {
      if (!(await this.services.catalog.destination(provider, model))) blockers.push(`${tier}: ${DATA_STAYS}`);
    }
    return blockers;
  }
}

const DATA_STAYS =
  'What this Agent goes by holds data of connected accounts, which goes only to a model behind HTTPS. Choose another model for this profile.';

/** An agent stays the same under another picture, elsewhere, as a favourite and in any group, all of which raise its revision. */
function configurationOf(agent: AgentRecordSchema): Partial<AgentRecordSchema> {
  const { icon: _, directory, favorite, groupId, revision, updatedAt, ...configuration } = agent;
  return configuration;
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
