import { expect, test } from 'vitest';
import type { LibrarySkill } from './library-skill.js';
import { everySkill, filterSkills, type SkillFilter } from './skill-filter.js';

function skill(id: string, source: string, more: Partial<LibrarySkill> = {}): LibrarySkill {
  const version = { version: id, name: id, description: `About ${id}`, source, createdAt: '', files: 1 };
  return { id, enabled: true, versions: [{ ...version, name: 'old' }, version], usedBy: [], ...more };
}
const passed = { status: 'passed', profile: 'low', summary: '', testedAt: '' } as const;
const skills = [skill('Roof', '/roof'), skill('issues', 'cli:gh', { method: 'cli', lastTest: passed })];

test.each<[Partial<SkillFilter>, string[]]>([
  [{ query: '  ' }, ['Roof', 'issues']],
  [{ query: 'ROOF' }, ['Roof']],
  [{ query: 'about I' }, ['issues']],
  [{ query: 'gh' }, ['issues']],
  [{ query: 'old' }, []],
  [{ method: 'folder' }, ['Roof']],
  [{ status: 'untested' }, ['Roof']],
  [{ status: 'passed', method: 'cli' }, ['issues']],
  [{ status: 'failed' }, []],
])('%j finds %j', (filter, found) => {
  expect(filterSkills(skills, { ...everySkill, ...filter }).map(({ id }) => id)).toEqual(found);
});
