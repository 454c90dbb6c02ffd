import { expect, test } from 'vitest';
import { InMemoryAgentWorkspace, parseSkillFrontmatterDescription } from './agent-workspace.js';

const resources = new Map([
  ['AGENTS.md', 'Count.'],
  ['skills/alpha/SKILL.md', 'a'],
  ['skills/Zeta/SKILL.md', 'z'],
  ['skills/_drafts/a.b.md', 'draft'],
  ['skills/_drafts/SKILL.md', 'draft'],
  ['skills/_drafts/notes.txt', 'kept'],
  ['skills/_drafts/x.MD', 'kept'],
  ['skills/a/b/SKILL.md', 'kept'],
  ['skills/a/skill.md', 'kept'],
  ['scripts/run.sh', 'kept'],
]);

test('each file has its place, and all but drafts come back as they were', () => {
  const workspace = InMemoryAgentWorkspace.fromAgentResources(resources);
  expect(workspace.listSkills().map(({ name }) => name)).toEqual(['Zeta', 'alpha']);
  expect(workspace.listDrafts().map(({ name }) => name)).toEqual(['a.b', 'SKILL']);
  const isDraft = (path: string) => /^skills\/_drafts\/.*\.md$/.test(path);
  const back = workspace.toAgentResources();
  expect(Object.fromEntries(back)).toEqual(Object.fromEntries([...resources].filter(([path]) => !isDraft(path))));

  workspace.writePrompt('');
  expect(workspace.toAgentResources().has('AGENTS.md')).toBe(false);
});

test('a copy changes without its original', () => {
  const workspace = InMemoryAgentWorkspace.fromAgentResources(resources);
  workspace.addMemory({ task_id: 'a' });
  const copy = workspace.clone();
  copy.writePrompt('Other.');
  copy.deleteSkill('alpha');
  copy.writeDraft('new', '');
  copy.setCategoryMemories('episodic', []);
  copy.addMemory({ task_id: 'b' }, 'lessons');
  expect(copy.getMemoryCategories()).toEqual(['episodic', 'lessons']);
  expect(workspace.readPrompt()).toBe('Count.');
  expect(workspace.readSkill('alpha')).toBe('a');
  expect(workspace.listDrafts()).toHaveLength(2);
  expect(workspace.getCategoryMemories('episodic')).toEqual([{ task_id: 'a' }]);
});

test.each([
  ['nothing', '# Counting', 'name'],
  ['a blank line first', '\n---\ndescription: Counts\n---\n', 'name'],
  ['no end', '---\ndescription: Counts\n', 'name'],
  ['no key', '---\nname: x\nDescription: Counts\n---\n', 'name'],
  ['an empty value', '---\ndescription:\n---\n', ''],
  ['quotes', '---\n  description: "Counts"  \n---\n', '"Counts"'],
  ['hyphens inside', '---\ndescription: Counts --- slowly\n---\n', 'Counts'],
])('the description of a skill with %s', (_, text, description) => {
  expect(parseSkillFrontmatterDescription(text, 'name')).toBe(description);
});
