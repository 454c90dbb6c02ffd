import type { LibrarySkillSchema, SkillCreationMethodSchema } from '../../contracts/skills/skills.js';
import type { ImportTarget, NewVersion } from '../library/add-version.js';
import { packFiles, versionOf } from '../library/skill-files.js';
import type { SkillLibrary } from '../library/skill-library.js';
import { type CollectedSkill, collectSkill, type SkillSource } from './collect-skill.js';
import { mainMetadata, redescribed, renamed } from './main-file.js';
import { readFolder } from './read-path.js';

const MAX_SOURCE_CHARS = 400;
const MAX_DESCRIPTION_CHARS = 2_000;

/** What is known of a skill for which somebody writes a description. */
export interface UndescribedSkill {
  readonly name: string;
  readonly method: SkillCreationMethodSchema;
  readonly source: string;
  /** What the user says that the skill is for; may be empty. */
  readonly userDescription: string;
  readonly currentDescription: string;
  readonly skillMd: string;
}

export interface ImportRequest extends SkillSource, ImportTarget {
  readonly description?: string | undefined;
  /** Gives a description; without it the compiled one stays. */
  readonly describe?: ((skill: UndescribedSkill) => Promise<string>) | undefined;
}

/** Makes skills of what the user points at. Only the last step changes the library. */
export class SkillImports {
  constructor(private readonly library: Pick<SkillLibrary, 'add'>) {}

  async import(asked: ImportRequest): Promise<LibrarySkillSchema> {
    const trimmed = asked.source.trim();
    const source = asked.method === 'cli' && !trimmed.startsWith('cli:') ? `cli:${trimmed}` : trimmed;
    const request = { ...asked, source };
    const version = await newVersion(await collectSkill(request), request);
    return this.library.add(version, request);
  }

  /** Takes in the folder of a skill that an agent brings along, without making anything else of it. */
  async adopt(source: string): Promise<{ id: string; version: string }> {
    const version = await newVersion({ files: await readFolder(source), method: 'folder' }, { source });
    const { id } = await this.library.add(version, {});
    return { id, version: version.version };
  }
}

async function newVersion({ files, method: made }: CollectedSkill, request: ImportRequest): Promise<NewVersion> {
  const { source, name: wanted = '', description = '', describe } = request;
  const method = source.startsWith('cli:') ? 'cli' : (request.method ?? made);
  const main = files.get('SKILL.md');
  if (main === undefined) throw new Error('Choose a skill folder containing SKILL.md at its root.');
  let text = wanted.trim() ? renamed(main, wanted) : main;
  if (source.length > MAX_SOURCE_CHARS) throw new Error('Skill source exceeds 400 characters.');

  let metadata = mainMetadata(text);
  if (method !== 'folder' && describe) {
    const { name, description: currentDescription } = metadata;
    const userDescription = description.trim();
    const written = await describe({ name, method, source, userDescription, currentDescription, skillMd: text });
    if (written.trim()) text = redescribed(text, written);
    metadata = mainMetadata(text);
  }
  if (metadata.description.length > MAX_DESCRIPTION_CHARS) {
    throw new Error('Skill description must be at most 2000 characters.');
  }
  if (!/^[\w-]{1,100}$/.test(metadata.name)) {
    throw new Error('Skill name must use letters, numbers, hyphens or underscores.');
  }
  const packed = packFiles(new Map([...files, ['SKILL.md', text]]));
  return { version: versionOf(packed), ...metadata, source, files: files.size, packed, method };
}
