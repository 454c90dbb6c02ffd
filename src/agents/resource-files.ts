import {
  checkResource,
  MAX_RESOURCE_BYTES,
  MAX_RESOURCE_FILES,
  type ResourceFile,
  resourceFiles,
} from '../formats/agent-resources.js';
import { AgentStoreError } from '../kernel/errors.js';
import { managedEntry } from '../kernel/managed-path.js';
import { textFile } from '../kernel/text-file.js';

const MAX_TEXT_BYTES = 2 ** 20;

const invalid = (detail: string) => new AgentStoreError('AGENT_INVALID', detail);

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

/** The text of one of them, or null when an editor has just taken it away. */
export const resourceText = ({ path, file }: Pick<ResourceFile, 'path' | 'file'>): Promise<string | null> =>
  textFile(file, MAX_TEXT_BYTES).catch((error) => {
    throw naming(path, error);
  });

/** One of many files is at fault: its owner has to know which. */
const naming = (path: string, error: unknown): unknown =>
  error instanceof AgentStoreError ? new AgentStoreError(error.code, error.detail, [path]) : error;

export interface ResourceTexts {
  readonly texts: ReadonlyMap<string, string>;
  /** What was left out, and why. */
  readonly warnings: readonly string[];
}

/** The texts with which an agent works. Without its instructions it would be another one; any other file can be missed. */
export async function readResourceFiles(directory: string): Promise<ResourceTexts> {
  const texts = new Map<string, string>();
  const leftOut = new Map<string, string[]>();
  let bytes = 0;
  for await (const found of resourceFiles(directory)) {
    const { path } = found;
    try {
      if ('error' in found) throw found.error;
      const text = await resourceText(found);
      if (text === null) continue;
      const size = Buffer.byteLength(text);
      if (bytes + size > MAX_RESOURCE_BYTES || texts.size === MAX_RESOURCE_FILES) throw invalid(TOO_MUCH);
      checkResource(path, text);
      texts.set(path, text);
      bytes += size;
    } catch (error) {
      if (path === 'AGENTS.md') throw naming(path, error);
      const reason = reasonOf(error);
      leftOut.set(reason, [...(leftOut.get(reason) ?? []), path]);
    }
  }
  if (!texts.has('AGENTS.md')) throw invalid('Agent instructions resource is missing.');
  return { texts, warnings: [...leftOut].map(([reason, paths]) => `${nameSome(paths)} left out: ${reason}`) };
}

const TOO_MUCH = 'Agent resources exceed the 4 MiB/256 file snapshot limit.';

function reasonOf(error: unknown): string {
  if (error instanceof AgentStoreError && error.detail) return error.detail;
  return error instanceof Error ? error.message : String(error);
}

const nameSome = ([first = '', ...others]: readonly string[]): string =>
  others.length > 0 ? `${first} and ${others.length} more files were` : `${first} was`;

/** Whether `readResourceFiles` gives anything. */
export async function hasInstructions(directory: string): Promise<boolean> {
  const found = await managedEntry(directory, 'AGENTS.md').catch(() => undefined); // whoever reads it hears why
  return found?.entry?.isFile() === true && found.entry.size <= MAX_TEXT_BYTES;
}
