import { expect, test } from 'vitest';
import { observation, scored } from '../../observation.fixture.js';
import { READERS } from '../readers.js';
import type { EngineSettings } from '../signals.js';
import { classifyClaim } from './claim-types.js';
import { compressOneTrajectory } from './trajectories.js';

const settings = { strict_parity: false } as EngineSettings;

test('outcomes are listed by task, and their rates rounded', () => {
  const observations = [scored(0.35, { id: 'b' }), scored(1, { id: 'a' }), scored(0.75, { id: 'C' })];
  const { per_task, ...rates } = READERS.PassFailReader({ observations });
  expect(per_task.map(({ task_id }) => task_id)).toEqual(['C', 'a', 'b']);
  expect(rates).toEqual({ n_tasks: 3, n_pass: 1, n_fail: 2, pass_rate: 0.3333, avg_score: 0.7 });
  expect(READERS.PassFailReader({ observations: [] })).toMatchObject({ pass_rate: 0, avg_score: 0 });
});

test.each([
  ['What is the total count', 'provide_fact'],
  ['Compute the difference between A and B', 'calculate'],
  ['Both work together', 'provide_fact'],
  ['A versus B', 'compare'],
  ['Be polite', 'other'],
])('the claim "%s"', (claim, type) => {
  expect(classifyClaim(claim)).toBe(type);
});

test('claims are counted by type, whatever form their grades have', () => {
  const graded = (score: unknown) => ({ claim: 'Count the rows', score });
  const per_claim = [graded(1), graded('0.5'), graded(0), graded('no'), graded(null), graded(0), { claim: 3 }, null];
  const ClaimReader = READERS.ClaimReader({ observations: [scored(0, { feedback: { raw: { per_claim } } })] });
  expect(ClaimReader.n_claims).toBe(8);
  const { by_type, weakest } = READERS.ClaimTypeAnalyzer({ signals: { ClaimReader } });
  expect(by_type.calculate).toMatchObject({ total: 6, fulfilled: 1, partial: 1, failed: 4, pass_rate: 0.25 });
  expect(by_type.calculate?.examples).toHaveLength(3);
  expect(weakest).toEqual([
    ['other', 0],
    ['calculate', 0.25],
  ]);
});

test.each([
  ['multi_requirement_miss', 3, scored(0.5, { input: 'Count rows and columns' })],
  ['wrong_entity_targeting', 2, scored(0, { trajectory: { output: 'x'.repeat(101) } })],
  ['near_miss', 3, scored(0.75)],
  [
    'missed_code_opportunity',
    2,
    scored(0.2, { trajectory: { steps: [{ tool_calls: Array(15).fill({ tool: 'search' }) }] } }),
  ],
])('%s is told from %i runs on', (name, minimum, seen) => {
  const namesOf = (count: number) => READERS.PatternDetector({ observations: Array(count).fill(seen), settings }).names;
  expect(namesOf(minimum - 1)).toEqual([]);
  expect(namesOf(minimum)).toEqual([name]);
});

test('wrong names of tools are learned from what the tools said', () => {
  const says = (content: string, role = 'tool') => ({ role, content });
  const conversation = [
    says("Unknown tool 'get_user', did you mean 'get_users'?"),
    says('Unknown operation agents.lst; use agents.list'),
    says('unknown tool a did you mean b'),
    says('unknown tool a did you mean c'),
    says('unknown tool x use y', 'assistant'),
  ];
  const observations = [observation({ trajectory: { conversation } })];
  expect(READERS.PatternDetector({ observations, settings }).hallucination_map).toEqual({
    get_user: 'get_users',
    'agents.lst': 'agents.list',
    a: 'c',
  });
  const strict = READERS.PatternDetector({ observations, settings: { ...settings, strict_parity: true } });
  expect(strict).not.toHaveProperty('hallucination_map');
});

test('a proposal is read line by line', () => {
  const text = 'Ignored\nACTION: add\nconfidence: high\nNAME: x\nCONTENT:\n  first\nsecond\nName: y\nthird';
  const observations = [
    observation({ id: 'b', trajectory: { _skill_proposal: text } }),
    observation({ id: 'a', trajectory: { _skill_proposal: 'NAME: z' } }),
    observation({ trajectory: { _skill_proposal: 'Action: none' } }),
  ];
  const { proposals } = READERS.ProposalReader({ observations });
  expect(proposals.map(({ name }) => name)).toEqual(['z', 'y']);
  expect(proposals[1]).toMatchObject({ action: 'ADD', confidence: 'HIGH', content: 'first\nsecond\nthird', raw: text });
});

const command = (name: string) => ({ role: 'assistant', tool_calls: [{ function: name, arguments: { cmd: name } }] });
const error = (content: string) => ({ role: 'tool', content });

test('a run in a few lines', () => {
  const conversation = [command('a'), command('b'), error('ERROR: f'), command('a'), command('a')];
  expect(compressOneTrajectory(conversation)).toBe(`Commands: 4, Errors: 1, Submitted: False
[start] a(a)
[start] b(b)
[start] a(a)

--- Errors (1) ---
  cmd: b
  err: ERROR: f

--- Repeated commands ---
  a (x3)

--- Final commands ---
  b(b)
  a(a)
  a(a)`);
});

test.each([
  ['nothing', [], 'Commands: 0, Errors: 0, Submitted: False'],
  [
    'a mere answer',
    [{ role: 'assistant', tool_calls: [{ function: 'submit', arguments: { answer: 42 } }] }],
    'Commands: 0, Errors: 0, Submitted: True\n\n[submitted] 42',
  ],
  ['calls in no form', [{ role: 'assistant', tool_calls: ['x', { function: 'a', arguments: 'x' }] }], 'Commands: 0'],
  ['an error before any command', [error('  Error: disk full')], '  cmd: \n  err: Error: disk full'],
  ['an error far behind', [error(`${'x'.repeat(120)}error: no`)], 'Errors: 0'],
  ['capitals far behind', [error(`${'x'.repeat(120)}TIMEOUT`)], 'Errors: 1'],
])('a run with %s', (_, conversation, line) => {
  expect(compressOneTrajectory(conversation)).toContain(line);
});
