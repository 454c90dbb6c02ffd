/*
 * Narrows a list of skills by a text, a creation method and a test status, all of which have to
 * match; the order of the list is kept.
 */
import { type LibrarySkill, latestOf, methodOf } from './library-skill.js';

export interface SkillFilter {
  query: string;
  method: 'all' | ReturnType<typeof methodOf>;
  status: 'all' | 'untested' | NonNullable<LibrarySkill['lastTest']>['status'];
}

export const everySkill: SkillFilter = { query: '', method: 'all', status: 'all' };

export function filterSkills(skills: readonly LibrarySkill[], { query, method, status }: SkillFilter): LibrarySkill[] {
  // A blank query becomes an empty string, which every text includes, so it lets all skills
  // through, even one without a version.
  const wanted = query.trim().toLowerCase();
  return skills.filter((skill) => {
    const { name = '', description = '', source = '' } = latestOf(skill) ?? {};
    return (
      [name, description, source].some((text) => text.toLowerCase().includes(wanted)) &&
      (method === 'all' || method === methodOf(skill)) &&
      (status === 'all' || status === (skill.lastTest?.status ?? 'untested'))
    );
  });
}
