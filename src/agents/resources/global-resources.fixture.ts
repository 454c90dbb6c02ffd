import type { SkillLibrary } from './global-resources.js';

/** A library without skills. */
export const emptyLibrary: SkillLibrary = {
  validate: async ({ skills }) => {
    if (skills.length > 0) throw new Error('Skill not found. Refresh the library.');
  },
  transfer: async ({ skills }) => skills.map((skill) => ({ ...skill, enabled: false, source: '', files: null })),
  snapshot: async () => new Map(),
};
