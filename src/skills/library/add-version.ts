import { randomUUID } from 'node:crypto';
import type { LibraryVersionSchema, SkillCreationMethodSchema } from '../../contracts/skills/skills.js';
import type { StoredSkill } from './read-library.js';
import type { PackedFiles } from './skill-files.js';

const MAX_SKILLS = 100;
const MAX_VERSIONS = 20;

/** A version that was made of some source and is not in the library yet. */
export interface NewVersion extends Omit<LibraryVersionSchema, 'createdAt'> {
  readonly packed: PackedFiles;
  /** How the version was made. */
  readonly method: SkillCreationMethodSchema;
}

/** What a version is added to, and what the user sets on the way. */
export interface ImportTarget {
  /** Without an id, the skill that has the same files, or a new one. */
  readonly id?: string;
  readonly expectedVersion?: string;
  readonly method?: SkillCreationMethodSchema;
  /** Null takes the present one away. */
  readonly credentialId?: string | null;
  /** The versions that agents have selected. The others make room for a new one, the oldest first. */
  readonly versionsInUse?: ReadonlySet<string>;
}

type Skills = readonly StoredSkill[];

/** The skills with the version in its place, and the one that has it now. Throws where it has no place. */
export function addVersion(skills: Skills, version: NewVersion, target: ImportTarget): [Skills, StoredSkill] {
  const present =
    target.id === undefined
      ? skills.find((skill) => holds(skill, version.version))
      : requireVersion(
          findSkill(skills, target.id),
          target.expectedVersion,
          'Skill changed. Refresh before importing an update.',
        );
  if (!present && skills.length >= MAX_SKILLS) throw new Error('Library is full (100 skills).');
  const base = present ?? newSkill(version);
  const { method = base.method ?? version.method, credentialId = base.credentialId } = target;
  const updated = { ...base, method: present ? method : version.method, credentialId };
  const skill = withVersion(updated, version, target.versionsInUse);
  return [present ? skills.map((other) => (other === present ? skill : other)) : [...skills, skill], skill];
}

export const SKILL_NOT_FOUND = 'Skill not found. Refresh the library.';

export function findSkill(skills: Skills, id: string): StoredSkill {
  const skill = skills.find((candidate) => candidate.id === id);
  if (!skill) throw new Error(SKILL_NOT_FOUND);
  return skill;
}

/** Whoever changes a skill names the version that they have seen. */
export function requireVersion(skill: StoredSkill, expected: string | undefined, refusal: string): StoredSkill {
  if (skill.versions.at(-1)?.version !== expected) throw new Error(refusal);
  return skill;
}

const holds = ({ versions }: StoredSkill, version: string) => versions.some((held) => held.version === version);

const newSkill = ({ method }: NewVersion): StoredSkill => ({
  id: randomUUID(),
  enabled: true,
  method,
  credentialId: null,
  lastTest: null,
  versions: [],
  contents: [],
});

/** Files that the skill has had before don't become the current ones again. */
function withVersion(
  skill: StoredSkill,
  { packed, method: _, ...version }: NewVersion,
  inUse: ImportTarget['versionsInUse'],
): StoredSkill {
  if (holds(skill, version.version)) return skill;
  const { versions, contents } = skill.versions.length < MAX_VERSIONS ? skill : withoutOldest(skill, inUse);
  return {
    ...skill,
    versions: [...versions, { ...version, createdAt: new Date().toISOString() }],
    contents: [...contents, [version.version, packed]],
  };
}

/** The current version stays, so that the user can go back to it. */
function withoutOldest({ versions, contents }: StoredSkill, inUse: ImportTarget['versionsInUse']) {
  const gone = versions.slice(0, -1).find(({ version }) => inUse?.has(version) === false);
  if (!gone) {
    throw new Error('Agents use all 20 versions of this skill. Select a newer version for one of them first.');
  }
  return {
    versions: versions.filter((version) => version !== gone),
    contents: contents.filter(([version]) => version !== gone.version),
  };
}
