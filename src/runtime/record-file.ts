import { mkdir, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { ExecutionRecordSchema } from '../contracts/execution-record.js';
import { UuidSchema } from '../contracts/identifiers.js';
import { atomicFile } from '../kernel/atomic-file.js';
import { AgentStoreError, isMissing } from '../kernel/errors.js';
import { managedPath } from '../kernel/managed-path.js';
import { cutText } from '../kernel/text.js';
import { textFile } from '../kernel/text-file.js';

/** An agent and the folder that holds its files. */
export interface AgentFolder {
  readonly id: string;
  readonly directory: string;
}

/** The door to the agents' files. While a task of `access` runs, nobody else touches any of them. */
export interface AgentFolders {
  list(): Promise<readonly AgentFolder[]>;
  access<Result>(
    agentId: string,
    rules: Record<string, never>,
    task: (agent: AgentFolder) => Result | Promise<Result>,
  ): Promise<Result>;
}

const FOLDER = '.ruravo/executions';
const MAX_RECORD_BYTES = 8 * 2 ** 20;

/** Every execution of the agent that has left a folder. */
export async function executionIds({ directory }: AgentFolder): Promise<string[]> {
  const names = await readdir(await managedPath(directory, FOLDER)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return names.filter((name) => UuidSchema.safeParse(name).success);
}

export const recordPath = ({ directory }: AgentFolder, executionId: string): string =>
  join(directory, FOLDER, executionId, 'record.json');

/** Replaces a file of an execution's folder. */
export async function writeExecutionFile(
  { directory }: AgentFolder,
  executionId: string,
  name: string,
  text: string,
): Promise<void> {
  const path = await managedPath(directory, `${FOLDER}/${executionId}/${name}`, true);
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await atomicFile(path, text);
}

/** The text of a file of an execution's folder, or null when there is none. */
export const readExecutionFile = async (
  { directory }: AgentFolder,
  executionId: string,
  name: string,
  maxBytes: number,
): Promise<string | null> => textFile(await managedPath(directory, `${FOLDER}/${executionId}/${name}`), maxBytes);

export async function writeRecord(agent: AgentFolder, record: ExecutionRecordSchema): Promise<void> {
  const text = recordText(ExecutionRecordSchema.parse(record));
  await writeExecutionFile(agent, record.outcome.id, 'record.json', text);
}

/** The record of an execution, or undefined when the agent has none. A damaged one is refused and left as it is. */
export async function readRecord(agent: AgentFolder, executionId: string): Promise<ExecutionRecordSchema | undefined> {
  const text = await readExecutionFile(agent, executionId, 'record.json', MAX_RECORD_BYTES);
  if (text === null) return undefined;
  const record = parseRecord(text);
  const { id, target, agentDirectory } = record.outcome;
  if (id !== executionId || target.id !== agent.id || agentDirectory !== agent.directory) {
    throw new AgentStoreError('AGENT_STORAGE_FAILED', 'Execution record identity does not match its directory.');
  }
  return record;
}

function parseRecord(text: string): ExecutionRecordSchema {
  try {
    return ExecutionRecordSchema.parse(JSON.parse(text));
  } catch (cause) {
    const detail = 'Execution record is invalid; its files have been retained for inspection.';
    throw Object.assign(new AgentStoreError('AGENT_STORAGE_FAILED', detail), { cause });
  }
}

/** Never longer than what can be read again: the longest pieces of evidence are cut until it fits. */
function recordText(record: ExecutionRecordSchema): string {
  let text = JSON.stringify(record);
  for (let limit = 65_536; Buffer.byteLength(text) > MAX_RECORD_BYTES && record.analysis && limit >= 1; limit /= 2) {
    const events = record.analysis.events.map((event) =>
      event.data.length > limit ? { ...event, data: cutText(event.data, { units: limit }), truncated: true } : event,
    );
    text = JSON.stringify({ ...record, analysis: { ...record.analysis, events, truncated: true } });
  }
  return text;
}
