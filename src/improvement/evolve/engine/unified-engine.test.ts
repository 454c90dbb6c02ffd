import { afterEach, expect, test, vi } from 'vitest';
import type { FeedbackCapabilitySchema } from '../../../contracts/improvement/diagnosis.js';
import { observation, scored, skill } from '../observation.fixture.js';
import { InMemoryAgentWorkspace } from './agent-workspace.js';
import { truncatePrompt } from './operators/sanity-check.js';
import type { EngineSettings } from './signals.js';
import { UnifiedEngine } from './unified-engine.js';

const all: FeedbackCapabilitySchema = {
  has_pass_fail: true,
  has_partial_score: true,
  has_per_claim: true,
  has_per_test: false,
  solver_may_propose: true,
  judge_available: false,
};

interface Situation {
  readonly observations?: readonly ReturnType<typeof observation>[];
  readonly texts?: Record<string, string>;
  readonly capability?: Partial<FeedbackCapabilitySchema>;
  readonly settings?: Partial<EngineSettings>;
}

function step({ observations = [], texts = {}, capability, settings }: Situation) {
  const workspace = InMemoryAgentWorkspace.fromAgentResources(new Map(Object.entries(texts)));
  const usual = { protect_skills: [], max_skills: 8, prompt_max_chars: 8_000, seed_prompt: '', strict_parity: false };
  const engine = new UnifiedEngine({ ...all, ...capability }, { ...usual, ...settings });
  const result = engine.step(workspace, observations);
  return { ...result, skills: workspace.listSkills().map(({ name }) => name), prompt: workspace.readPrompt() };
}

afterEach(() => vi.unstubAllEnvs());

const draft = { 'skills/_drafts/a.md': 'x' };
const proposal = (text: string) => scored(1, { trajectory: { _skill_proposal: text } });
const claims = (score: number, raw: unknown[], more = {}) =>
  scored(score, { ...more, feedback: { raw: { per_claim: raw } } });

test.each<[string, Situation, string, number | null]>([
  ['nothing', {}, 'matched: trajectory_only regime', 0],
  ['a draft', { texts: draft }, 'matched: drafts regime', null],
  ['runs that say nothing', { observations: [observation()] }, 'matched: trajectory_only regime', 0],
  ['failed runs', { observations: [scored(0.35), scored(0)] }, 'matched: trajectory_only regime', 0],
  ['one success', { observations: [scored(1), scored(0), scored(0)] }, 'default: minimal llm_bash recipe', 0.3333],
  ['a proposal', { observations: [proposal('NAME: x')], texts: draft }, 'matched: solver_proposal regime', 1],
  ['an empty proposal', { observations: [proposal('Action: none')] }, 'default: minimal llm_bash recipe', 1],
  [
    'proposals that do not count',
    { observations: [proposal('NAME: x')], texts: draft, capability: { solver_may_propose: false } },
    'matched: drafts regime',
    1,
  ],
  ['grades', { observations: [claims(1, ['x']), proposal('NAME: x')] }, 'matched: per_claim regime', 1],
])('the plan for %s', (_, situation, reason, passRate) => {
  const { plan, regime } = step(situation);
  expect(plan.reason_trace).toEqual([reason]);
  expect(plan.artifact_scope.tools).toBe('ro');
  expect(regime.pass_rate).toBe(passRate);
});

test('a step tells in one sentence what it would change', () => {
  expect(step({ observations: [scored(1)] }).summary).toBe(
    'UnifiedEngine: recipe=["LLMBashEvolve"], 0 mutations, 0 skills_added, 0 skills_removed, verdict=no_verify',
  );
  const wrong = { role: 'tool', content: 'Unknown tool x, did you mean y?' };
  const trajectory = { output: 'x'.repeat(101), conversation: [wrong] };
  const failed = claims(0, [{ claim: 'Count the rows', score: 0 }], { trajectory });
  const situation = { observations: [failed, failed], texts: { 'AGENTS.md': 'Count.\nbatch 12' } };
  const { summary, skills, prompt } = step(situation);
  expect(summary).toBe(
    'UnifiedEngine: recipe=["FixHallucinations","AutoSeedSkills","LLMBashEvolve","SanityCheck"], 4 mutations, 2 skills_added, 0 skills_removed, verdict=no_verify',
  );
  expect(skills).toEqual(['calculate-handler', 'entity-verification', 'tool-name-corrections']);
  expect(prompt).toBe('Count.');

  vi.stubEnv('MCP_BLANK_SKILL_ONLY_EVOLVE', '1');
  const { plan } = step(situation);
  expect(plan.operators).toEqual(['FixHallucinations', 'LLMBashEvolve', 'SanityCheck']);
  expect(plan.reason_trace).toHaveLength(2);
});

const skillsNamed = (names: readonly string[], body: (name: string) => string) =>
  Object.fromEntries(names.map((name) => [`skills/${name}/SKILL.md`, skill(name, body(name))]));
const graded = { observations: [claims(1, [{ claim: 'Count', score: 1 }])] };

test('only strict parity removes what comes with the agent, what is said twice and what is too much', () => {
  const words = (name: string) => `${name.repeat(3)} ${name.repeat(4)} ${name.repeat(5)} ${name.repeat(6)}`;
  const texts = {
    ...skillsNamed(['a'], () => ''),
    ...skillsNamed(['b', 'c'], () => 'Count every row of the list slowly.'),
    ...skillsNamed(['d', 'e', 'f'], words),
  };
  const settings = { protect_skills: ['a'], max_skills: 2 };
  expect(step({ ...graded, texts, settings }).skills).toEqual(['a', 'b', 'c', 'd', 'e', 'f']);
  const strict = step({ ...graded, texts, settings: { ...settings, strict_parity: true } });
  expect(strict.skills).toEqual(['e', 'f']);
  expect(strict.summary).toContain(' 4 mutations, 0 skills_added, 0 skills_removed');
});

test('instructions are brought back to what the agent is', () => {
  const settings = { seed_prompt: 'You count.\n\n## Rules\nSlowly.', prompt_max_chars: 100 };
  const { prompt, summary } = step({ ...graded, texts: { 'AGENTS.md': 'Count.' }, settings });
  expect(prompt).toBe('You count.\n\nCount.');
  expect(summary).toContain(' 1 mutations');
  const long = `You count.\n\n## Rules\nOther.\n\n## Long\n${'x'.repeat(90)}\n\n## Short\nLast.\n`;
  expect(truncatePrompt(long, settings.seed_prompt, 60)).toBe(`${settings.seed_prompt}\n\n## Short\nLast.\n`);
});

test('confident proposals become skills as long as there is room', () => {
  const named = (name: string, confidence = 'high') =>
    proposal(`NAME: ${name}\nCONFIDENCE: ${confidence}\nCONTENT:\nCount the rows of ${name}.`);
  const observations = [named('a'), named('b', 'medium'), named('c'), named('c'), named('d')];
  const texts = skillsNamed(['x'], () => 'Count every row of the list.');
  const { skills, summary } = step({ observations, texts, settings: { max_skills: 3 } });
  expect(skills).toEqual(['a', 'c', 'x']);
  expect(summary).toContain(' 2 mutations, 2 skills_added');
});
