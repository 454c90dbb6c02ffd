import type { AgentContext } from '../contracts/agents/agent-context.js';
import { Refusal } from '../contracts/operation.js';
import { managedPath } from '../kernel/managed-path.js';
import { textFile } from '../kernel/text-file.js';
import { EXECUTIONS } from './execution-files.js';
import { KeptTextSchema, keepTexts, readKept } from './kept-texts.js';

/** The file "snapshot.json" of an execution: what it was told, without credentials. */
export interface ExecutionSnapshot {
  readonly version: 1;
  readonly context: AgentContext;
  /** The user's own words. */
  readonly prompt: string;
  /** Of the prompt as it came: the same as that of `prompt` when there was nothing to hide. */
  readonly promptHash: string;
  readonly promptBytes: number;
}

export const MAX_SNAPSHOT_BYTES = 38 * 2 ** 20;

/** A snapshot as it is stored. Most of it is what earlier executions were told, too: the file names the pieces. */
export async function storedSnapshot(directory: string, text: string): Promise<string> {
  const [kept] = await keepTexts(directory, [text]);
  return JSON.stringify({ kept });
}

/** The text of a snapshot; null when there is none. Earlier releases wrote it out. */
export async function snapshotText(directory: string, executionId: string): Promise<string | null> {
  const path = await managedPath(directory, `${EXECUTIONS}/${executionId}/snapshot.json`);
  const stored = await textFile(path, MAX_SNAPSHOT_BYTES);
  if (!stored?.startsWith('{"kept":')) return stored;
  const [text] = await readKept(directory, [KeptTextSchema.parse(JSON.parse(stored).kept)]);
  if (text !== undefined) return text;
  throw new Refusal('AGENT_STORAGE_FAILED', 'What the execution was told is not on the disk any more.');
}

/** Undefined when the snapshot cannot be read for any reason: whoever wants it can do without. */
export async function readSnapshot(directory: string, executionId: string): Promise<ExecutionSnapshot | undefined> {
  try {
    const text = await snapshotText(directory, executionId);
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}
