import { expect, test } from 'vitest';
import { summarizeTextDiff } from './text-diff.js';
import { formatChangedTarget, formatEvolveSummary, formatImprovementSummary } from './wording.js';

test.each([
  ['skills/report-writer/SKILL.md', 'Skill: report-writer'],
  ['skills/report-writer/notes.md', 'Skill: report-writer/notes.md'],
  ['scripts/fetch.sh', 'Script: fetch.sh'],
  ['AGENTS.md', 'How this Agent works'],
  ['tier', 'Model profile'],
  ['ontologyAccess', 'ontologyAccess'],
])('%s reads "%s"', (target, label) => {
  expect(formatChangedTarget(target)).toBe(label);
});

const nothing = 'Reviewed Agent instructions and execution history; no changes needed.';

test('what the program has written for itself is told by what has changed', () => {
  expect(formatImprovementSummary('  UnifiedEngine: x', [], [])).toBe(nothing);
  expect(formatImprovementSummary('Unified cycle 1', ['tier'], ['AGENTS.md'])).toBe(
    'Updated Model profile, How this Agent works based on evolution analysis.',
  );
  expect(formatImprovementSummary(' Shorter ', ['tier'], [])).toBe(' Shorter ');
  expect(formatEvolveSummary({ summary: '', changedResources: ['AGENTS.md', 'skills/a/SKILL.md'] })).toBe(
    'Updated AGENTS.md, skills/a/SKILL.md based on evolution analysis.',
  );
  expect(formatEvolveSummary({ summary: 'UnifiedEngine: recipe=a', changedResources: [] })).toBe(nothing);
});

const lines = (count: number) => Array.from({ length: count }, (_, index) => `${index}`);
const head = '---\nname: a\n---\n';

test.each([
  ['a new file', null, lines(20).join('\n\n'), 'added', lines(6), []],
  ['a removed one', lines(20).join('\r\n'), null, 'removed', [], lines(4)],
  ['another head, blank lines and fences', `${head}a`, '```ts\n\n  a\n```', 'modified', [], []],
  ['moved and new lines', 'a\nb\nc', 'c\na\nd\nd', 'modified', ['d', 'd'], ['b']],
  ['nothing at all', null, null, 'modified', [], []],
])('the highlights of %s', (_, before, after, kind, addedLines, removedLines) => {
  expect(summarizeTextDiff(before, after)).toEqual({ kind, addedLines, removedLines });
});
