import { z } from 'zod';
import { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { textMap } from '../../kernel/records.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { type PackedFiles, packFiles } from './skill-files.js';

export const MAX_LIBRARY_BYTES = 64 * 2 ** 20;

/** A skill as the library file has it. Its last version is the current one. */
export interface StoredSkill extends LibrarySkillSchema {
  /** The files of each version. */
  readonly contents: readonly (readonly [version: string, files: PackedFiles])[];
}

const StoredSkills = z.array(LibrarySkillSchema.extend({ contents: textMap(textMap(z.string())) }));

export interface ReadLibrary {
  readonly stamp: string;
  readonly skills: readonly StoredSkill[];
}

/** Undefined when there is no library yet. Fields that are no part of it are left out. */
export async function readLibrary(path: string): Promise<ReadLibrary | undefined> {
  const file = await readRegularFile(path, MAX_LIBRARY_BYTES);
  if (!file) return undefined;
  const stored = StoredSkills.parse(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(file.bytes)));
  const skills = stored.map(({ contents, ...skill }) => {
    const packed = Array.from(contents, ([version, files]) => [version, packFiles(files)] as const);
    return { ...skill, contents: packed };
  });
  return { stamp: file.stamp, skills };
}
