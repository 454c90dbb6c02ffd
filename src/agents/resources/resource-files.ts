import { isUtf8 } from 'node:buffer';
import { invalid } from '../../contracts/agents/refusals.js';
import { Refusal } from '../../contracts/operation.js';
import {
  checkResource,
  MAX_RESOURCE_BYTES,
  MAX_RESOURCE_FILES,
  type ResourceFile,
  resourceFiles,
} from '../../formats/agent-resources.js';
import { unportable } from '../../kernel/portable-name.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { explainRefusedFile, textFile } from '../../kernel/text-file.js';

const MAX_TEXT_BYTES = 2 ** 20;

/** Refuses the name of a new file that not every system could open. */
export function requirePortable(path: string): void {
  const fault = unportable(path.split('/'));
  if (fault) throw invalid(fault);
}

/** The instructions, skills and scripts in an agent's folder, always in the same order. A link among them is refused. */
export async function listResourceFiles(directory: string): Promise<ResourceFile[]> {
  const files: ResourceFile[] = [];
  for await (const found of resourceFiles(directory)) {
    if ('error' in found) throw naming(found.path, found.error);
    if (files.length === MAX_RESOURCE_FILES) {
      throw invalid(`An Agent supports at most ${MAX_RESOURCE_FILES} resource files.`);
    }
    files.push(found);
  }
  return files;
}

/** The text of a resource file, or null when an editor has just taken it away. */
export const resourceText = ({ path, file }: Pick<ResourceFile, 'path' | 'file'>): Promise<string | null> =>
  textFile(file, MAX_TEXT_BYTES).catch((error) => {
    throw naming(path, error);
  });

/** One of many files is at fault: its owner has to know which. */
const naming = (path: string, error: unknown): unknown =>
  error instanceof Refusal ? new Refusal(error.code, error.detail, [path]) : error;

export interface ResourceTexts {
  readonly texts: ReadonlyMap<string, string>;
  /** The files that are more than their texts: pictures, scripts that can be run, and whatever else was left out. */
  readonly files: readonly OwnFile[];
  /** What was left out, and why. */
  readonly warnings: readonly string[];
}

export interface OwnFile extends ResourceFile {
  /** Whether the text of the file is all that it holds. */
  readonly isText: boolean;
}

/**
 * The texts with which an agent works. Without its instructions it would be another one, unless a version of the agent has
 * them; any other file can be missed.
 */
export async function readResourceFiles(directory: string, { hasVersion = false } = {}): Promise<ResourceTexts> {
  const texts = new Map<string, string>();
  const files: OwnFile[] = [];
  const leftOut = new Map<string, string[]>();
  let bytes = 0;
  for await (const found of resourceFiles(directory)) {
    const { path } = found;
    try {
      if ('error' in found) throw found.error;
      const content =
        readSmallFile(found.file) ??
        (await readRegularFile(found.file, MAX_TEXT_BYTES).catch(explainRefusedFile))?.bytes;
      if (!content) continue;
      const isText = isUtf8(content);
      if (isText || isPrompt(path)) {
        if (bytes + content.length > MAX_RESOURCE_BYTES || texts.size === MAX_RESOURCE_FILES) throw invalid(TOO_MUCH);
        const text = content.toString('utf8');
        checkResource(path, text);
        texts.set(path, text);
        bytes += content.length;
      }
      if (!isText || found.mode & EXECUTABLE) files.push({ ...found, isText });
    } catch (error) {
      if (path === 'AGENTS.md' && !hasVersion) throw naming(path, error);
      if (!('error' in found)) files.push({ ...found, isText: false });
      const reason = reasonOf(error);
      leftOut.set(reason, [...(leftOut.get(reason) ?? []), path]);
    }
  }
  if (!texts.has('AGENTS.md') && !hasVersion) throw invalid('Agent instructions resource is missing.');
  return { texts, files, warnings: [...leftOut].map(([reason, paths]) => `${nameSome(paths)} left out: ${reason}`) };
}

/** Refuses a text that every run would leave out, in words to correct it. */
export function requireUsable(path: string, text: string): void {
  try {
    checkResource(path, text);
  } catch (error) {
    throw invalid(reasonOf(error));
  }
}

const EXECUTABLE = 0o111;

/** What a model is told before it begins; it reads all others from the disk. */
const isPrompt = (path: string) => path === 'AGENTS.md' || path.endsWith('/SKILL.md');

const TOO_MUCH = 'Agent resources exceed the 4 MiB/256 file snapshot limit.';

function reasonOf(error: unknown): string {
  if (error instanceof Refusal && error.detail) return error.detail;
  return error instanceof Error ? error.message : String(error);
}

const nameSome = ([first = '', ...others]: readonly string[]): string =>
  others.length > 0 ? `${first} and ${others.length} more files were` : `${first} was`;
