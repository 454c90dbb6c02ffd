import { expect, test } from 'vitest';
import { compileCliHelpToSkillFiles } from './compile-cli-help.js';

const page = (words: readonly string[], help: string) => ({
  id: `cli-help-${words.join('-')}-1`,
  title: words.join(' ') || 'Root',
  content: `# Help\n\nHelp invocation: ${JSON.stringify([...words, '--help'])}\n\nPart 1/1. Read it.\n\n${help}`,
});
const root = page([], 'Commands:\n  start   Begins.\n  stop    Ends.');
const gap = { id: 'cli-help-gaps-1', title: 'Help coverage gaps 1', content: 'stop: help unavailable.' };

test.each([
  ['start, stop', [page(['start'], 'Begins.'), page(['stop'], 'Ends.')]],
  ['start, Help coverage gaps 1', [page(['start'], 'Begins.'), gap]],
  ['start, stop, Help coverage gaps 1', [gap]],
])('the description of a program names its commands, and that some help is missing: %s', (families, documents) => {
  const files = compileCliHelpToSkillFiles('/usr/bin/tool', [root, ...documents]);
  expect(files.get('SKILL.md')).toContain(`tool CLI: commands for ${families}. Read`);
});
