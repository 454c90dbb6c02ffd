import type { AgentContext } from '../../contracts/agent-context.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { EXECUTIONS } from './turns.js';

const MAX_BYTES = 16 * 2 ** 20;

/** What an execution was told. */
export interface Snapshot {
  readonly context: AgentContext;
  /** The user's own words. */
  readonly prompt: string;
  /** Of the prompt before credentials were taken out. */
  readonly promptHash: string;
}

/** Undefined when it cannot be read: a conversation is then shown without it. */
export async function readSnapshot(directory: string, executionId: string): Promise<Snapshot | undefined> {
  try {
    const text = await textFile(await managedPath(directory, `${EXECUTIONS}/${executionId}/snapshot.json`), MAX_BYTES);
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}
