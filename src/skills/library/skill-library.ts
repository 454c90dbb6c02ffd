import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import { Refusal } from '../../contracts/operation.js';
import type {
  LibrarySkillSchema,
  LibraryVersionSchema,
  SkillTestReceiptSchema,
} from '../../contracts/skills/skills.js';
import { skillMetadata } from '../../formats/skill-metadata.js';
import { textPage } from '../../kernel/pages.js';
import { Recent } from '../../kernel/recent.js';
import { definedFields } from '../../kernel/records.js';
import { storageFault } from '../../kernel/storage-fault.js';
import {
  addVersion,
  findSkill,
  type ImportTarget,
  type NewVersion,
  requireVersion,
  SKILL_NOT_FOUND,
} from './add-version.js';
import { withCredentialGuidance } from './credential-note.js';
import { LibraryFile } from './library-file.js';
import type { StoredSkill } from './read-library.js';
import { type PackedFiles, type SkillFiles, unpackFiles } from './skill-files.js';
import { skillView } from './skill-view.js';

type Selection = Pick<ResourceSelectionSchema, 'skills'>;

const PAGE_CHARS = 1_200;

/** A skill as somebody selected it, whatever has become of it since. */
export interface SelectedSkill {
  readonly id: string;
  readonly version: string;
  readonly enabled: boolean;
  readonly source: string;
  /** Null when the version is gone. */
  readonly files: SkillFiles | null;
}

export interface InspectedSkill {
  readonly skill: LibrarySkillSchema;
  /** The current version, with nothing left out. */
  readonly latest: LibraryVersionSchema;
  readonly files: SkillFiles;
}

/** The skills that the user keeps for all agents. Having one grants nothing: an agent uses those that it selects. */
export class SkillLibrary {
  readonly #file: LibraryFile;
  readonly #unpacked = new Recent<PackedFiles, SkillFiles>(16);

  constructor(path: string) {
    this.#file = new LibraryFile(path);
  }

  async list(offset = 0): Promise<{ items: LibrarySkillSchema[]; nextOffset: number | null }> {
    const skills = await this.#file.read();
    const items = skills.slice(offset, offset + 1).map((skill) => skillView(skill));
    return { items, nextOffset: offset + 1 < skills.length ? offset + 1 : null };
  }

  async listAll(proposalBytes?: number): Promise<LibrarySkillSchema[]> {
    return (await this.#file.read()).map((skill) => skillView(skill, proposalBytes));
  }

  /** A page of one file, and the names of all files of that version. */
  async read(id: string, version: string, path = 'SKILL.md', offset = 0) {
    const files = this.#filesOf(findSkill(await this.#file.read(), id), version);
    const text = files?.get(path);
    if (!files || text === undefined) throw new Error('Skill version or file not found.');
    const { content, nextOffset } = textPage(text, offset, { units: PAGE_CHARS });
    return { content, paths: [...files.keys()], nextOffset };
  }

  async inspect(id: string): Promise<InspectedSkill> {
    const skill = findSkill(await this.#file.read(), id);
    const latest = skill.versions.at(-1);
    if (!latest) throw new Error('Skill has no versions.');
    return { skill: skillView(skill), latest, files: this.#filesOf(skill, latest.version) ?? new Map() };
  }

  async add(version: NewVersion, target: ImportTarget): Promise<LibrarySkillSchema> {
    let id = '';
    const skills = await this.#file.update((skills) => {
      const [next, skill] = addVersion(skills, version, target);
      id = skill.id;
      return next;
    });
    return skillView(findSkill(skills, id));
  }

  configure(
    id: string,
    expectedVersion: string,
    changes: { readonly enabled: boolean; readonly credentialId?: string | null | undefined },
  ): Promise<LibrarySkillSchema> {
    return this.#change(id, (skill) => {
      requireVersion(skill, expectedVersion, 'Skill changed. Refresh before retrying.');
      return { ...skill, ...definedFields(changes) };
    });
  }

  recordTest(id: string, lastTest: SkillTestReceiptSchema): Promise<LibrarySkillSchema> {
    return this.#change(id, (skill) => ({ ...skill, lastTest }));
  }

  async remove(id: string): Promise<{ removed: true; id: string }> {
    await this.#file.update((skills) => {
      const gone = findSkill(skills, id);
      return skills.filter((skill) => skill !== gone);
    });
    return { removed: true, id };
  }

  /** No skill uses the credential any more. */
  async clearCredential(credentialId: string): Promise<void> {
    await this.#file.update((skills) => {
      const cleared = skills.map((skill) =>
        skill.credentialId === credentialId ? { ...skill, credentialId: null } : skill,
      );
      return cleared.some((skill, index) => skill !== skills[index]) ? cleared : skills;
    });
  }

  /** Throws unless every selected skill is there and has a name of its own. */
  async validate(selection: Selection): Promise<void> {
    const names = new Set<string>();
    for (const { skill, files } of await this.#select(selection)) {
      if (!skill) throw new Error(SKILL_NOT_FOUND);
      if (!files) throw new Error('Selected skill version is unavailable.');
      const { name } = skillMetadata('SKILL.md', files.get('SKILL.md') ?? '');
      if (names.has(name)) throw new Error('Selected skills must have distinct names.');
      names.add(name);
    }
  }

  /** Every selected skill in the order of the selection. */
  async transfer(selection: Selection): Promise<SelectedSkill[]> {
    return (await this.#select(selection)).map(({ id, version, skill, files }) => ({
      id,
      version,
      enabled: skill?.enabled ?? false,
      source: sourceOf(skill, version) ?? 'unknown',
      files: files ?? null,
    }));
  }

  /** The texts that a run of an agent works with, by their paths among its resources. What is gone is left out. */
  async snapshot(selection: Selection): Promise<Map<string, string>> {
    const texts = new Map<string, string>();
    for (const { id, version, skill, files } of await this.#select(selection)) {
      if (!skill?.enabled) continue;
      for (const [path, text] of files ?? []) {
        const isMain = path === 'SKILL.md';
        const source = sourceOf(skill, version) ?? '';
        texts.set(
          `skills/library-${id}/${path}`,
          isMain ? withCredentialGuidance(text, skill.credentialId, source) : text,
        );
      }
    }
    return texts;
  }

  async #select({ skills: selected }: Selection) {
    if (selected.length === 0) return []; // a damaged library stops only those who use it
    const skills = await this.#file.read().catch((error) => {
      throw new Refusal('AGENT_STORAGE_FAILED', storageFault(error));
    });
    return selected.map(({ id, version }) => {
      const skill = skills.find((candidate) => candidate.id === id);
      return { id, version, skill, files: skill && this.#filesOf(skill, version) };
    });
  }

  /** Resolves when every change asked for so far has been saved. */
  settled(): Promise<void> {
    return this.#file.settled();
  }

  async #change(id: string, change: (skill: StoredSkill) => StoredSkill): Promise<LibrarySkillSchema> {
    const skills = await this.#file.update((skills) => {
      const present = findSkill(skills, id);
      const changed = change(present);
      return skills.map((skill) => (skill === present ? changed : skill));
    });
    return skillView(findSkill(skills, id));
  }

  #filesOf({ contents }: StoredSkill, version: string): SkillFiles | undefined {
    const packed = contents.find(([held]) => held === version)?.[1];
    if (!packed) return undefined;
    const files = this.#unpacked.get(packed) ?? unpackFiles(packed);
    this.#unpacked.set(packed, files);
    return files;
  }
}

const sourceOf = (skill: StoredSkill | undefined, version: string): string | undefined =>
  skill?.versions.find((held) => held.version === version)?.source;
