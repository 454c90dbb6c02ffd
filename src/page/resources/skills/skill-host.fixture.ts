/*
 * Stands in for the host in tests, with skills and credentials kept in plain arrays. The
 * constructor puts handlers into the answers inherited from FakeHost; they read and change those
 * arrays, so a test can fill them beforehand and look at them afterwards. Handlers can also be
 * replaced one by one on an instance, for instance to make a call fail.
 */
import type { LibrarySkillSchema, SkillTestReceiptSchema } from '../../../contracts/skills/skills.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import type { Credential, LibrarySkill } from './library-skill.js';

const PAGE = 1_200;
const now = '2026-05-14T08:00:00.000Z';

export const receipt = (status: SkillTestReceiptSchema['status'], summary: string): SkillTestReceiptSchema => ({
  ...{ status, summary, profile: 'low', testedAt: now },
});

/** A host with a library of skills in memory, each with one long file. */
export class SkillHost extends FakeHost {
  skills: LibrarySkill[] = [];
  credentials: Credential[] = [];
  /**
   * One character more than a page, so that reading takes two calls: the first gives 1,200
   * characters and nextOffset 1200, the second gives one character and null.
   */
  text = 'x'.repeat(PAGE + 1);

  constructor() {
    super();
    Object.assign(this.answers, {
      'global.resources.catalog': ({ offset = 0 }) => {
        // Gives at most 20 skills a call. With 60 skills the offsets are 0, 20 and 40; after the
        // last, next is 60, which is not below the length, and nextOffset becomes null.
        const skills = this.skills.slice(offset, offset + 20);
        const next = offset + skills.length;
        const nextOffset = next < this.skills.length ? next : null;
        return { tools: [], plugins: [], connections: [], skills, nextOffset };
      },
      'skills.library.import': ({ source, id, expectedVersion, method, name, credentialId = null }) => {
        const present = this.skills.find((skill) => skill.id === id);
        // An id that is not found means a new skill. Without a name it is called after the last
        // part of its source: /skills/weather gives weather.
        if (!present) return this.add(name ?? source.split('/').at(-1) ?? '', { method, credentialId });
        // An update has to name the version it builds on; if that is no longer the last one,
        // nothing is changed.
        if (present.versions.at(-1)?.version !== expectedVersion) {
          return refusal('INVALID_REQUEST', 'skills.library.import', 'Skill changed. Refresh before importing.');
        }
        // The length is read before the push, so the second version gets number 1.
        present.versions.push(version(name ?? '', source, present.versions.length));
        return present;
      },
      'skills.library.read': ({ path = '', offset = 0 }) => ({
        content: path === 'empty' ? '' : this.text.slice(offset, offset + PAGE),
        paths: ['empty', 'SKILL.md'],
        nextOffset: path !== 'empty' && offset + PAGE < this.text.length ? offset + PAGE : null,
      }),
      'skills.library.remove': ({ id }) => {
        this.skills = this.skills.filter((skill) => skill.id !== id);
        return { removed: true, id };
      },
      'skills.library.test': ({ id }) => {
        const skill = this.skills.find((each) => each.id === id);
        if (!skill) return refusal('INVALID_REQUEST', 'skills.library.test', 'Skill not found. Refresh the library.');
        skill.lastTest = receipt('passed', 'It works.');
        return { skill, test: skill.lastTest };
      },
      'skills.credentials.list': () => ({ items: this.credentials }),
      'skills.credentials.save': ({ label, type, account }) => {
        // Keeps only these fields of the input; whatever else was sent is not stored.
        const credential = { id: crypto.randomUUID(), label, type, account, createdAt: now, updatedAt: now };
        this.credentials.push(credential);
        return credential;
      },
    } satisfies FakeHost['answers']);
  }

  add(name: string, more: Partial<LibrarySkillSchema> = {}): LibrarySkill {
    // The values in more are spread last and so win over the defaults, including versions and id.
    const skill: LibrarySkill = {
      ...{ id: crypto.randomUUID(), enabled: true, usedBy: [] },
      versions: [version(name, `/skills/${name}`, 0)],
      ...more,
    };
    this.skills.push(skill);
    return skill;
  }
}

/**
 * The number is repeated 64 times to make a version id that differs from its neighbour's: 0 gives
 * 64 zeros, 1 gives 64 ones.
 */
const version = (name: string, source: string, number: number) => ({
  ...{ version: `${number}`.repeat(64), name, source, description: `What ${name} does.`, createdAt: now, files: 2 },
});
