import { expect, test } from 'vitest';
import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { Creation, CreationView, JourneyFacts, SetupView } from './journey-facts.js';
import { canTry, journeyStep, progressOf, trialHint } from './journey-progress.js';

const read = { id: 'read', description: 'Read notes', access: 'read' } as const;
const edit = { id: 'edit', description: 'Change notes', access: 'write' } as const;
const map = (requirementId: string, capabilityId = `connector.${requirementId === 'edit' ? 'write' : 'read'}`) => ({
  requirementId,
  capabilityId,
});
const gap = (requirementId: string) => ({ requirementId, reason: 'Missing.' });

const viewOf = (phase: CreationView['phase'], creation: Partial<Creation> = {}, ...gaps: CreationView['gaps']) =>
  ({
    phase,
    gaps,
    creation: { needs: { requirements: [read, edit] }, connectionId: 'account', mappings: [map('read')], ...creation },
  }) as CreationView;

/** A guide whose first stages are complete. */
const guide = (passed: number) =>
  ({
    stages: Array.from({ length: 7 }, (_, index) => ({
      number: index + 1,
      state: index < passed ? 'complete' : 'waiting',
      detail: `${index + 1}`,
    })),
  }) as SetupView;

const gapOf = (creation: Partial<Creation>, ...gaps: CreationView['gaps']) =>
  viewOf('capability-gap', creation, ...gaps);

test.each<[what: string, step: number, view: CreationView, setup?: SetupView, approved?: boolean]>([
  ['all is proved, whatever else', 4, viewOf('complete', { connectionId: null })],
  ['the needs are not clear', 0, viewOf('clarify'), guide(7), true],
  ['nothing is proposed yet', 0, viewOf('discover'), guide(7), true],
  ['a proposal waits', 1, viewOf('review'), guide(7), true],
  ['a gap, and no account', 1, gapOf({ connectionId: null }, gap('edit')), guide(3), true],
  ['a gap, and nothing mapped', 1, gapOf({ mappings: [] }, gap('edit')), guide(3), true],
  ['the source does not fit', 1, gapOf({}, gap('source')), guide(3), true],
  ['a mapping leads nowhere', 1, gapOf({}, gap('read')), guide(3), true],
  ['a gap beside what works', 3, gapOf({}, gap('edit')), guide(3), true],
  ['a gap beside what works, not allowed yet', 2, gapOf({}, gap('edit')), guide(3), false],
  ['no account', 2, viewOf('connect', { connectionId: null }), guide(3), true],
  ['no guide', 2, viewOf('verify'), undefined, true],
  ['not signed in', 2, viewOf('verify'), guide(2), true],
  ['not allowed', 2, viewOf('verify'), guide(3), false],
  ['ready for a trial', 3, viewOf('verify'), guide(3), true],
  ['paused before an account', 2, viewOf('paused', { connectionId: null })],
  ['paused before the trial', 3, viewOf('paused'), guide(5), true],
])('%s: step %i', (_, step, view, setup, approved = false) => {
  expect(journeyStep(view, setup, approved)).toBe(step);
});

const draftOf = (active: boolean, ...accesses: string[]) =>
  ({
    active,
    definition: { transport: 'cli', operations: accesses.map((access) => ({ access })) },
  }) as unknown as ConnectorDraftSchema;
const github = (...resources: string[]) =>
  ({
    active: false,
    definition: { transport: 'gh-rest', operations: resources.map((resource) => ({ resource })) },
  }) as unknown as ConnectorDraftSchema;
const factsOf = (facts: Partial<JourneyFacts>) =>
  ({
    view: viewOf('verify'),
    account: { auth: 'authorized', enabled: true },
    ...{ pluginEnabled: true, approved: true, trialEnabled: true },
    ...facts,
  }) as JourneyFacts;

const both = { mappings: [map('read'), map('edit')] };

test.each<[what: string, facts: Partial<JourneyFacts>, missing: string[], isPartlyUsable: boolean]>([
  [
    'a proposal with an operation for each mapping',
    { view: viewOf('review', both, gap('read'), gap('edit')), draft: draftOf(false, 'read', 'write') },
    [],
    false,
  ],
  [
    'a proposal without the mapped writing',
    { view: viewOf('review', both), draft: draftOf(false, 'read') },
    ['edit'],
    false,
  ],
  [
    'a proposal that changes through another service',
    { view: viewOf('review', both), draft: github('issues', 'comment') },
    [],
    false,
  ],
  [
    'a mapping to the other kind of access',
    {
      view: viewOf('review', { mappings: [map('read'), map('edit', 'connector.read')] }),
      draft: draftOf(false, 'read', 'write'),
    },
    ['edit'],
    false,
  ],
  ['a part that works', { view: gapOf({}, gap('edit')), draft: draftOf(true, 'read') }, ['edit'], true],
  [
    'a part that is mapped and lacks its operation',
    { view: gapOf(both, gap('edit')), draft: draftOf(true, 'read') },
    ['edit'],
    false,
  ],
  ['nothing that works', { view: gapOf({ mappings: [] }, gap('edit')), draft: draftOf(true, 'read') }, ['edit'], false],
])('%s', (_, facts, missing, isPartlyUsable) => {
  const progress = progressOf(factsOf(facts));
  expect(progress.missing.map(({ requirementId }) => requirementId)).toEqual(missing);
  expect(progress.isPartlyUsable).toBe(isPartlyUsable);
});

const custom = viewOf('verify', { custom: { transport: 'cli', executable: 'notes', authentication: 'auto' } });

test.each<[what: string, facts: Partial<JourneyFacts>, canRun: boolean, hint?: string]>([
  ['ready', { setup: guide(5) }, true],
  ['a check of the service is due', { setup: guide(3) }, true, '4'],
  ['not allowed: no check helps', { setup: guide(3), approved: false }, false, '5'],
  ['not signed in', { setup: guide(2), approved: false }, false, '3'],
  ['the assistant may not use it', { setup: guide(5), trialEnabled: false }, false, '6'],
  [
    'its own source is enabled with the trial',
    { view: custom, setup: guide(3), trialEnabled: false, draft: draftOf(true, 'read') },
    true,
    'Choose a test target',
  ],
  [
    'a connector of the user proves itself by reading',
    { setup: guide(3), draft: draftOf(true, 'read') },
    true,
    'Choose a test target',
  ],
  ['the integration is paused', { setup: guide(5), pluginEnabled: false }, false],
  [
    'a part of the request can be tried',
    { view: gapOf({}, gap('edit')), draft: draftOf(true, 'read'), setup: guide(5) },
    true,
  ],
  [
    'what is missing comes first',
    { view: gapOf({ mappings: [] }, gap('edit')), draft: draftOf(true, 'read'), setup: guide(5) },
    false,
  ],
])('trial: %s', (_, some, canRun, hint) => {
  const facts = factsOf(some);
  expect(canTry(facts, progressOf(facts))).toBe(canRun);
  const shown = trialHint(facts, facts.setup as SetupView, canRun);
  expect(shown?.startsWith(hint ?? 'nothing') ?? hint === undefined).toBe(true);
});
