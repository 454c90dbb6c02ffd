import type { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { phrase } from '../../shared/language/translate.js';
import { ghAccess } from '../guide/connector-presentation.js';
import type { Creation, CreationView, JourneyFacts, SetupView } from './journey-facts.js';

type Gaps = CreationView['gaps'];
type Requirement = Creation['needs']['requirements'][number];

/** Where the user is; 4 when nothing is left to do. */
export type JourneyStep = 0 | 1 | 2 | 3 | 4;

/** The first rule that applies gives the step. */
export function journeyStep({ creation, phase, gaps }: CreationView, setup: SetupView | undefined, approved: boolean) {
  const rules: readonly (readonly [applies: boolean, step: JourneyStep])[] = [
    [phase === 'complete', 4],
    [phase === 'clarify' || phase === 'discover', 0],
    [phase === 'review', 1],
    [phase === 'capability-gap' && !isUsable(creation, gaps), 1],
    [!creation.connectionId || !isSignedIn(setup) || !approved, 2],
  ];
  return rules.find(([applies]) => applies)?.[1] ?? 3;
}

/** Whether what is lacking leaves the linked account with something that it was mapped for. */
const isUsable = ({ connectionId, mappings }: Creation, gaps: Gaps): boolean =>
  connectionId !== null && mappings.length > 0 && !touchesSource(gaps) && !touchesMappings(mappings, gaps);

export const touchesSource = (gaps: Gaps): boolean => gaps.some(({ requirementId }) => requirementId === 'source');

export const touchesMappings = (mappings: Creation['mappings'], gaps: Gaps): boolean =>
  mappings.some((mapping) => gaps.some(({ requirementId }) => requirementId === mapping.requirementId));

/** The third stage of a guide is to connect and sign in. */
const isSignedIn = (setup: SetupView | undefined): boolean => setup !== undefined && stageOf(setup, 3) === 'complete';

export interface JourneyProgress {
  step: JourneyStep;
  /** What the request asks for and nothing serves. */
  missing: Gaps;
  supported: readonly Requirement[];
  /** What is supported can be set up and tried, although the request stays incomplete. */
  isPartlyUsable: boolean;
  /** What the account is wanted for, as far as it can do it. */
  capabilities: readonly string[];
}

export function progressOf({ view, draft, setup, approved }: JourneyFacts): JourneyProgress {
  const { creation, phase, gaps } = view;
  const { requirements } = creation.needs;
  const missing = phase === 'review' && draft && !draft.active ? unmapped(creation, draft.definition) : gaps;
  const supported = requirements.filter(
    ({ id }) => creation.mappings.some(({ requirementId }) => requirementId === id) && !isIn(missing, id),
  );
  return {
    step: journeyStep(view, setup, approved),
    missing,
    supported,
    isPartlyUsable:
      phase === 'capability-gap' &&
      !!draft?.active &&
      supported.length > 0 &&
      !touchesMappings(creation.mappings, missing) &&
      !touchesSource(missing),
    capabilities: mappedCapabilities(creation, gaps),
  };
}

const isIn = (gaps: Gaps, id: string): boolean => gaps.some(({ requirementId }) => requirementId === id);

/** What a proposal does not cover: a mapping counts only when an operation stands behind it. */
function unmapped({ needs, mappings }: Creation, definition: ConnectorDefinitionSchema): Gaps {
  const offered = offeredCapabilities(definition);
  const isCovered = ({ id, access }: Requirement) =>
    mappings.some(
      ({ requirementId, capabilityId }) => requirementId === id && capabilityId === `connector.${access}`,
    ) && offered.includes(`connector.${access}`);
  return needs.requirements
    .filter((requirement) => !isCovered(requirement))
    .map(({ id }) => ({ requirementId: id, reason: 'No proposed operation is mapped to this requirement.' }));
}

export const offeredCapabilities = ({ operations }: ConnectorDefinitionSchema): string[] =>
  operations.map(
    (operation) => `connector.${'resource' in operation ? ghAccess(operation.resource) : operation.access}`,
  );

/** The capabilities that serve the request, each once, but for requirements that are named as lacking. */
export const mappedCapabilities = ({ mappings }: Creation, lacking: Gaps = []): string[] => [
  ...new Set(
    mappings.filter(({ requirementId }) => !isIn(lacking, requirementId)).map(({ capabilityId }) => capabilityId),
  ),
];

/** The account is signed in, and all agents may use it for what it is wanted for. */
export const isReady = ({ account, approved }: Pick<JourneyFacts, 'account' | 'approved'>): boolean =>
  account?.auth === 'authorized' && approved;

/** Which of the four steps are done. Signing in may be, although the user is back at an earlier one. */
export const finishedSteps = (facts: JourneyFacts, step: JourneyStep, missing: Gaps): boolean[] => [
  step > 0,
  step > 1 && missing.length === 0,
  isReady(facts),
  step > 3,
];

export const stageOf = ({ stages }: SetupView, stage: number): string | undefined =>
  stages.find(({ number }) => number === stage)?.state;

/** Whether a trial can begin. What the assistant still needs for a source of the user's own, it gets with the trial. */
export const canTry = (
  { view, account, pluginEnabled, approved, trialEnabled }: JourneyFacts,
  { missing, isPartlyUsable }: Pick<JourneyProgress, 'missing' | 'isPartlyUsable'>,
): boolean =>
  (missing.length === 0 || isPartlyUsable) &&
  (trialEnabled || view.creation.custom !== undefined) &&
  approved &&
  account?.auth === 'authorized' &&
  account.enabled &&
  pluginEnabled;

/** What has to come before a result can count; nothing when it can. */
export function trialHint({ draft, approved, trialEnabled }: JourneyFacts, guide: SetupView, canRun: boolean) {
  if (trialEnabled && stageOf(guide, 5) === 'complete') return undefined;
  const waiting = guide.stages.filter(({ state }) => state !== 'complete');
  const isProvenByTrial = draft !== undefined && draft.definition.transport !== 'gh-rest';
  if (!isProvenByTrial || !approved) {
    // The check of the fourth stage can only follow the approval of the fifth.
    return waiting.find(({ number }) => approved || number !== 4)?.detail;
  }
  return canRun
    ? phrase('Choose a test target. Testing refreshes service access before reading from this target.')
    : undefined;
}
