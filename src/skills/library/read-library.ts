import { z } from 'zod';
import { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { textMap } from '../../kernel/records.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { outlineOf } from './library-outline.js';
import { type PackedFiles, packFiles, versionOf } from './skill-files.js';

export const MAX_LIBRARY_BYTES = 64 * 2 ** 20;

/** A skill as the library file has it. Its last version is the current one. */
export interface StoredSkill extends LibrarySkillSchema {
  /** The files of each version. */
  readonly contents: readonly (readonly [version: string, files: PackedFiles])[];
}

const Outline = z.array(LibrarySkillSchema.extend({ contents: textMap(z.int()) }));
const Files = textMap(z.string());

export interface ReadLibrary {
  readonly stamp: string;
  readonly skills: readonly StoredSkill[];
  /** The bytes in which the texts of the skills lie. A thread that gives them away gives the texts too, without copying. */
  readonly bytes?: Uint8Array;
}

/** Undefined when there is no library yet. Fields that are no part of it are left out. */
export async function readLibrary(path: string): Promise<ReadLibrary | undefined> {
  const file = await readRegularFile(path, MAX_LIBRARY_BYTES);
  if (!file) return undefined;
  const { json, texts } = outlineOf(file.bytes);
  const skills = Outline.parse(parseJson(json)).map(({ contents, ...skill }) => {
    const packed = Array.from(contents, ([version, place]) => [version, repacked(version, texts[place])] as const);
    return { ...skill, contents: packed };
  });
  return { ...file, skills };
}

const parseJson = (bytes: Uint8Array): unknown => JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));

/** What has the digest that names it is as it was packed. Texts that somebody else has put there are read and packed. */
const repacked = (version: string, text: Uint8Array = new Uint8Array()): PackedFiles =>
  versionOf(text) === version ? text : packFiles(Files.parse(parseJson(text)));
