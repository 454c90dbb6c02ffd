import { expect, test } from 'vitest';
import type { HighProfileEvolveInput } from '../high-profile.js';
import { observation, scored } from '../observation.fixture.js';
import { parseHighProfileEvolveOutput } from './answer.js';
import { buildHighProfileEvolvePrompt } from './evolve-prompt.js';

const promptFor = (input: Partial<HighProfileEvolveInput> = {}) =>
  buildHighProfileEvolvePrompt({
    agent: { id: 'a', name: 'Counter', ownership: 'user', purpose: 'Counts', defaultTask: '' },
    ...{ request: undefined, reviewOnly: false, prompt: 'Count.', skills: [], observations: [], signals: {} },
    regime: { pass_rate: 0.666, patterns: [] as string[] } as HighProfileEvolveInput['regime'],
    scoreboardBefore: { totalScore: 85, grade: 'healthy' } as HighProfileEvolveInput['scoreboardBefore'],
    ...input,
  });

test('the model reads what there is, and how to answer', () => {
  const prompt = promptFor({
    request: 'Say "one"\nfirst',
    skills: [
      { name: 'own', description: 'x', content: '---\nname: own\n---', protected: false },
      { name: 'shipped', description: '', content: 'SECRET', protected: true },
    ],
  });
  expect(prompt).toContain(`## Target Agent
- ID: a
- Name: Counter
- Ownership: user
- Purpose: Counts
- Default Task: (none)

## Current Scoreboard & Regime
- Scoreboard Before: 85/100 (healthy)
- Regime pass_rate: 67%, patterns: none
- Extracted Signals: {}

## Recent Execution Observations
(no execution records yet — evaluate based on AGENTS.md, skills, purpose, and user request)

## Current AGENTS.md
\`\`\`markdown
Count.
\`\`\`

## Current Skills
### Skill: own (editable / removable)
\`\`\`markdown
---
name: own
---
\`\`\`

- **shipped** (PROTECTED builtin — do not edit or delete): builtin skill

## Directive
Prepare a suggestion for the user to review; do not claim it has already been applied or tested.
User improvement request: "Say \\"one\\"\\nfirst"

## Instructions for Evolution
1. **Review & Diagnose**`);
  const skeleton = JSON.parse(prompt.slice(prompt.lastIndexOf('\n{') + 1));
  expect(Object.keys(skeleton)).toEqual([
    'reviewSummary',
    'reviewOnly',
    'updatedAgentsMd',
    'writeSkills',
    'deleteSkills',
  ]);
  expect(skeleton.writeSkills['optional-skill-name']).toBe(
    '---\nname: optional-skill-name\ndescription: ...\n---\n\n# ...',
  );
  expect(prompt).toContain(
    '`---\\nname: <kebab-case-name>\\ndescription: <concise trigger description>\\n---\\n\\n# <T',
  );
});

test('six runs are shown, long ones by their beginning and end', () => {
  const steps = Array.from({ length: 12 }, (_, index) => ({ turn: index + 1, status: index === 4 ? 'failed' : 'ok' }));
  const input = `${'a'.repeat(500)}b${'c'.repeat(300)}`;
  const metadata = { truncation: { outputTruncated: false }, taskRequestCount: 2, tailDiagnostics: [] };
  const first = scored(0.75, { input, metadata, trajectory: { steps }, feedback: { detail: 'd'.repeat(701) } });
  const prompt = promptFor({
    observations: [first, ...Array(7).fill(observation({ metadata: { promptMissing: true } }))],
  });
  expect(prompt).toContain(`
- Observation #1 [score=0.75, success=false]:
  Task/Input: ${'a'.repeat(500)} ...[truncated]... ${'c'.repeat(300)}
  Evidence Completeness: {"outputTruncated":false}
  Turn & Usage Accounting: taskRequestCount=2, cacheWarmingCount=unknown, retryOrDiagnosticCount=unknown
  Output/Detail: ${'d'.repeat(400)} ...[truncated]... ${'d'.repeat(300)}
  Steps (Head + Failed + Tail): ${JSON.stringify(steps.filter(({ turn }) => ![4, 6, 7].includes(turn)))}
- Observation #2 [score=0, success=false]:
  Task/Input: (unavailable — execution snapshot missing; do not treat output as task prompt)
  Turn`);
  expect(prompt.match(/- Observation #/g)).toHaveLength(6);
});

const answer = { reviewSummary: ' Counts slowly. ' };
const plain = { reviewSummary: 'Counts slowly.', reviewOnly: false, updatedAgentsMd: null };

test.each([
  ['plain', JSON.stringify(answer), plain],
  ['in a fence', `\`\`\`JSON\n${JSON.stringify(answer)}\n\`\`\``, plain],
  ['between sentences', `Here: ${JSON.stringify(answer)} Good luck!`, plain],
  ['with a text for a truth', JSON.stringify({ ...answer, reviewOnly: 'false' }), { ...plain, reviewOnly: true }],
  [
    'with parts in other forms',
    JSON.stringify({ ...answer, reviewOnly: 0, updatedAgentsMd: ' ', writeSkills: [], deleteSkills: ['a', 1] }),
    { ...plain, deleteSkills: ['a'] },
  ],
  [
    'with texts that hold a fence',
    `\`\`\`\n${JSON.stringify({ ...answer, updatedAgentsMd: '```\nx\n```' })}\n\`\`\``,
    { ...plain, updatedAgentsMd: '```\nx\n```' },
  ],
  ['without a summary', '{"reviewOnly":false}', undefined],
  ['with a number as summary', '{"reviewSummary":1}', undefined],
  ['that is a list', '[]', undefined],
  ['that is prose', 'I would rather not.', undefined],
  ['that is empty', ' ', undefined],
])('an answer %s', (_, text, expected) => {
  expect(parseHighProfileEvolveOutput(text)).toEqual(expected);
});
