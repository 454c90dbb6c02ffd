import { expect, test } from 'vitest';
import { assessSkillTestOutput } from './assessment.js';

const json = (verdict: object) => JSON.stringify(verdict);

test.each<[string, string, boolean, object]>([
  [
    'a verdict',
    json({ status: 'passed', summary: 'Fine.', repairProposal: '' }),
    true,
    { status: 'passed', summary: 'Fine.' },
  ],
  [
    'a verdict in a fence',
    '```json\n{"status":"passed","summary":"Fine."}\n```',
    true,
    { status: 'passed', summary: 'Fine.' },
  ],
  [
    'a verdict of a run that broke off',
    json({ status: 'passed', summary: 'Fine.' }),
    false,
    { status: 'failed', summary: 'Fine.' },
  ],
  [
    'a failure with a proposal',
    json({ status: 'failed', summary: 'No.', repairProposal: 'x'.repeat(12_001) }),
    true,
    { status: 'failed', summary: 'No.', repairProposal: 'x'.repeat(12_000) },
  ],
  ['prose', 'All good. SKILL_TEST_PASSED', true, { status: 'passed', summary: 'All good. SKILL_TEST_PASSED' }],
  ['a verdict without reasons', '{"status":"passed"}', true, { status: 'failed', summary: '{"status":"passed"}' }],
  [
    'a denial',
    'I cannot report `SKILL_TEST_PASSED`.',
    true,
    { status: 'failed', summary: 'I cannot report `SKILL_TEST_PASSED`.' },
  ],
  ['silence', ' ', true, { status: 'failed', summary: 'The model did not return a valid verification result.' }],
])('judges %s', (_case, output, isComplete, assessment) => {
  expect(assessSkillTestOutput(output, isComplete)).toEqual(assessment);
});

test('no secret gets through, however it is written', () => {
  const secrets = ['a"b', 'a"b-and-more'];
  const summary = 'a"b-and-more, a"b, a\\"b and Bearer abc';
  const { summary: shown } = assessSkillTestOutput(json({ status: 'passed', summary }), true, secrets);
  expect(shown).toBe('[REDACTED], [REDACTED], [REDACTED] and Bearer [REDACTED]');
});
