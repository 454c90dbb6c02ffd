import type { AgentContext } from '../contracts/agents/agent-context.js';
import { managedPath } from '../kernel/managed-path.js';
import { textFile } from '../kernel/text-file.js';
import { EXECUTIONS } from './execution-files.js';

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

/** Undefined when it cannot be read for any reason: whoever wants it can do without. */
export async function readSnapshot(directory: string, executionId: string): Promise<ExecutionSnapshot | undefined> {
  try {
    const path = await managedPath(directory, `${EXECUTIONS}/${executionId}/snapshot.json`);
    const text = await textFile(path, MAX_SNAPSHOT_BYTES);
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}
