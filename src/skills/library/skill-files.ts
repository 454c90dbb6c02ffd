import { canonicalJson, sha256 } from '../../kernel/json.js';

/** The texts of one version of a skill, by their paths. */
export type SkillFiles = ReadonlyMap<string, string>;

/** `SkillFiles` as compact JSON in one fixed order, which is how the library keeps them. Its digest names the version. */
export type PackedFiles = Uint8Array;

export const packFiles = (files: SkillFiles): PackedFiles => Buffer.from(canonicalJson(Object.fromEntries(files)));

export const versionOf = (packed: PackedFiles): string => sha256(packed);

export const unpackFiles = (packed: PackedFiles): SkillFiles =>
  new Map(Object.entries(JSON.parse(Buffer.from(packed.buffer, packed.byteOffset, packed.length).toString('utf8'))));
