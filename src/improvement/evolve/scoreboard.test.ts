import { expect, test } from 'vitest';
import { InMemoryAgentWorkspace } from './engine/agent-workspace.js';
import { observation, scored, skill } from './observation.fixture.js';
import { computeLightweightScoreboard } from './scoreboard.js';

const agentOf = (prompt: string, skills: Record<string, string> = {}) =>
  InMemoryAgentWorkspace.fromAgentResources(
    new Map([
      ['AGENTS.md', prompt],
      ...Object.entries(skills).map(([name, text]) => [`skills/${name}/SKILL.md`, text] as const),
    ]),
  );
const asked = (count: number | null, score = 1) => scored(score, { metadata: { taskRequestCount: count } });
const boardOf = (...parameters: Parameters<typeof computeLightweightScoreboard>) =>
  computeLightweightScoreboard(...parameters);

test('a clean agent whose runs went well', () => {
  const agent = agentOf('x'.repeat(4_500), { counting: skill('counting') });
  const { totalScore, grade, dimensions } = boardOf(agent, Array(5).fill(asked(3)));
  expect([totalScore, grade]).toEqual([100, 'elite']);
  expect(dimensions.taskSuccessAndAccuracy.notes).toEqual(['Average task score 100.0% across 5 observation(s).']);
  expect(dimensions.instructionAndSkillHygiene.notes).toEqual([
    'Clean instruction & skill hygiene (1 focused skill(s)).',
  ]);
});

test('without runs, nothing is said of them', () => {
  const { totalScore, grade, dimensions } = boardOf(agentOf('Count.'), []);
  expect([totalScore, grade]).toEqual([35, 'unverified']);
  expect(Object.values(dimensions).filter(({ status }) => status === 'unknown')).toHaveLength(3);
});

test.each([
  [[1, 0.75, 0.35], 21],
  [[0.35], 11],
])('scores of %j', (scores, points) => {
  const observations = scores.map((score) => asked(3, score));
  expect(boardOf(agentOf(''), observations).dimensions.taskSuccessAndAccuracy.score).toBe(points);
});

test.each([
  [[4, 5], 14, 'measured'],
  [[7, 8, 8, 8, 8, 8, 8, 8], 1, 'measured'],
  [[8], 0, 'measured'],
  [[3, null, 3], 0, 'unknown'],
])('requests to the model for each task: %j', (counts, points, status) => {
  const board = boardOf(
    agentOf(''),
    counts.map((count) => asked(count)),
  );
  expect(board.dimensions.turnEconomy).toMatchObject({ score: points, status });
  expect(board.grade === 'unverified').toBe(status === 'unknown');
});

test.each([
  [4_501, 17],
  [5_300, 17],
  [5_301, 14],
  [6_101, 11],
  [6_901, 8],
  [60_000, 8],
])('instructions of %i characters', (length, points) => {
  const { dimensions } = boardOf(agentOf('x'.repeat(length)), []);
  expect(dimensions.tokenAndContextEfficiency.score).toBe(points);
});

test('an error that is told twice counts once', () => {
  const failed = { status: 'failed' };
  const told = { role: 'tool', content: 'Error: no' };
  const trajectory = { steps: [failed, failed], conversation: [told, told, told, { role: 'user', content: 'ERROR:' }] };
  const { dimensions } = boardOf(agentOf(''), [observation({ trajectory })]);
  expect(dimensions.toolCallPrecisionAndBatching).toMatchObject({
    score: 3,
    notes: ['3 tool call error(s) observed (-12 pts).'],
  });
});

const placeholder = (length: number) => skill('improved-workflow', '# Improved Workflow Guidance'.padEnd(length, '.'));

test.each([
  ['a placeholder', 'Count.', { 'improved-workflow': placeholder(239) }, 9],
  ['a longer one', 'Count.', { 'improved-workflow': placeholder(240) }, 15],
  ['an empty skill', 'Count.', { a: skill('a', 'x'.repeat(19)) }, 11],
  ['a line about one batch', 'Count.\r\nRemember BATCH 12.', {}, 9],
  ['all of it', 'B7: lost', Object.fromEntries(['a', 'b', 'c', 'd'].map((name) => [name, skill(name, '')])), 0],
])('hygiene with %s', (_, prompt, skills: Record<string, string>, points) => {
  expect(boardOf(agentOf(prompt, skills), []).dimensions.instructionAndSkillHygiene.score).toBe(points);
});
