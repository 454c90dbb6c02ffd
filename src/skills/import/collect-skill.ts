import { basename, isAbsolute, join } from 'node:path';
import type { SkillCreationMethodSchema } from '../../contracts/skills/skills.js';
import { collectCliHelp } from '../cli-help/collect-cli-help.js';
import { compileSkill } from '../compile/compile-skill.js';
import { detectOpenApiObject } from '../compile/open-api/specification.js';
import type { SkillFiles } from '../library/skill-files.js';
import { FileCollection, skillText } from './file-collection.js';
import { mainMetadata } from './main-file.js';
import { readAddress } from './read-address.js';
import { kindOf, readFile, readFolder } from './read-path.js';

/** A longer text is better read page by page. */
const MAX_PLAIN_CHARS = 3_000;
/** A shorter "SKILL.md" must be a skill that somebody forgot to describe. */
const MIN_DOCUMENT_CHARS = 400;

export interface SkillSource {
  /** A path, an address, or "cli:" and a program. */
  readonly source: string;
  /** What the user pasted; the source only tells where it came from. */
  readonly content?: string | undefined;
  readonly name?: string | undefined;
  readonly signal?: AbortSignal | undefined;
}

export interface CollectedSkill {
  readonly files: SkillFiles;
  /** How the files came to be. */
  readonly method: SkillCreationMethodSchema;
}

/** Gathers the files of a skill from wherever they are, and makes them of what is no skill yet. */
export async function collectSkill(asked: SkillSource): Promise<CollectedSkill> {
  const { source, content } = asked;
  if (content?.trim()) return compileText(content, source, asked);
  if (source.startsWith('cli:')) return fromProgram(source.slice('cli:'.length).trim(), asked);
  if (!isAbsolute(source)) return fromAddress(asked);
  return (await kindOf(source)) === 'file' ? fromFile(asked) : fromFolder(asked);
}

async function fromProgram(program: string, { name, signal }: SkillSource): Promise<CollectedSkill> {
  if (!program || program.length > 240) {
    throw new Error('Specify a CLI executable after cli:, for example cli:gh.');
  }
  const help = await collectCliHelp(program, signal);
  return checked('cli', await compileSkill('compileCliHelpToSkillFiles', [program, help, { name }], { signal }));
}

async function fromFile(asked: SkillSource): Promise<CollectedSkill> {
  const text = skillText(await readFile(asked.source), asked.source);
  const isSkill = basename(asked.source) === 'SKILL.md' && (!isDescribed(text) || text.length <= MAX_PLAIN_CHARS);
  return isSkill ? asItIs(text) : compileText(text, asked.source, asked);
}

async function fromAddress(asked: SkillSource): Promise<CollectedSkill> {
  const text = skillText(await readAddress(asked.source, asked.signal), asked.source);
  const isSkill = /\/SKILL\.md$/i.test(new URL(asked.source).pathname) && isPlainSkill(text);
  return isSkill ? asItIs(text) : compileText(text, asked.source, asked);
}

const isPlainSkill = (text: string): boolean =>
  isDescribed(text)
    ? text.length <= MAX_PLAIN_CHARS
    : text.length < MIN_DOCUMENT_CHARS && detectOpenApiObject(text) === undefined;

async function fromFolder(asked: SkillSource): Promise<CollectedSkill> {
  const files = await readFolder(asked.source);
  const main = files.get('SKILL.md');
  if (main !== undefined) {
    const isManual = files.size === 1 && main.length > MAX_PLAIN_CHARS && isDescribed(main);
    return isManual ? compileText(main, asked.source, asked) : { files, method: 'folder' };
  }
  const [document, ...more] = [...files].filter(([path]) => /\.(?:md|json|txt|ya?ml)$/i.test(path));
  if (!document || more.length > 0) return { files, method: 'folder' };
  return compileText(document[1], join(asked.source, document[0]), asked);
}

const asItIs = (text: string): CollectedSkill => ({ files: new Map([['SKILL.md', text]]), method: 'folder' });

/** Whether the text says of itself what a skill must say. */
function isDescribed(text: string): boolean {
  try {
    return !!mainMetadata(text);
  } catch {
    return false;
  }
}

async function compileText(text: string, source: string, { name, signal }: SkillSource): Promise<CollectedSkill> {
  const { method, files } = await compileSkill('compileDocumentToSkillFiles', [text, { name, source }], { signal });
  return checked(method, files);
}

/** Compiled files pass the same checks as any others. */
function checked(method: SkillCreationMethodSchema, files: SkillFiles): CollectedSkill {
  const collection = new FileCollection();
  for (const [path, text] of files) collection.add(path, Buffer.from(text));
  return { files: collection.files, method };
}
