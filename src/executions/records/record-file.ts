import { dirname } from 'node:path';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { Refusal } from '../../contracts/operation.js';
import {
  type AgentFolder,
  EXECUTIONS,
  headOf,
  MAX_RECORD_BYTES,
  type RecordHead,
} from '../../formats/execution-files.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { managedPath } from '../../kernel/managed-path.js';
import { formerWorkspace, movedPath } from '../../kernel/moved.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { explainRefusedFile, textFile } from '../../kernel/text-file.js';
import { restoredTrace, storedTrace } from './stored-trace.js';

/** The door to the agents' files. While a task of `access` runs, nobody else touches any of them. */
export interface AgentFolders {
  list(): Promise<readonly AgentFolder[]>;
  access<Result>(
    agentId: string,
    rules: Record<string, never>,
    task: (agent: AgentFolder) => Result | Promise<Result>,
  ): Promise<Result>;
}

/** The agent to whom an execution belongs. Every record that is found names its folder. */
export const ownerOf = ({ outcome: { target, agentDirectory = '' } }: ExecutionRecordSchema): AgentFolder => ({
  id: target.id,
  directory: agentDirectory,
});

/** `access` for a task that began earlier: another workspace may be open by now, with an agent of the same id. */
export function accessOwner<Result>(
  agents: AgentFolders,
  owner: AgentFolder,
  task: (agent: AgentFolder) => Result | Promise<Result>,
): Promise<Result> {
  return agents.access(owner.id, {}, (agent) => {
    if (agent.directory === owner.directory) return task(agent);
    throw new Refusal('AGENT_CONFLICT', 'Execution workspace changed.');
  });
}

/** Replaces a file of an execution's folder. */
export async function writeExecutionFile(
  { directory }: AgentFolder,
  executionId: string,
  name: string,
  content: string | Uint8Array,
): Promise<void> {
  const path = await managedPath(directory, `${EXECUTIONS}/${executionId}/${name}`, true);
  await atomicFile(path, content);
}

export async function writeRecord(agent: AgentFolder, { analysis, ...head }: ExecutionRecordSchema): Promise<void> {
  const record = RecordHeadSchema.parse(head);
  const trace = analysis && { analysis: await storedTrace(agent.directory, analysis) };
  await writeExecutionFile(agent, record.outcome.id, 'record.json', JSON.stringify({ ...record, ...trace }));
}

/** The record of an execution, or undefined when the agent has none. A damaged one is refused and left as it is. */
export async function readRecord(agent: AgentFolder, executionId: string): Promise<ExecutionRecordSchema | undefined> {
  const path = await managedPath(agent.directory, `${EXECUTIONS}/${executionId}/record.json`);
  const text = await textFile(path, MAX_RECORD_BYTES);
  if (text === null) return undefined;
  const record = await readable(async () => {
    const { analysis, ...head } = JSON.parse(text);
    const trace = analysis && { analysis: await restoredTrace(agent.directory, analysis) };
    return ExecutionRecordSchema.parse({ ...head, ...trace });
  });
  return inPlace(agent, executionId, record);
}

/** What only the trace of an execution that has written files holds: within texts, quotes are escaped. */
const OUTPUTS = ['"hasOutputs":true', '"kind":"output"'];

/**
 * The record without its trace, unless that tells of written files. Most tell of none, and they are as long as all that
 * the model was sent.
 */
export async function readShownRecord(
  agent: AgentFolder,
  executionId: string,
): Promise<ExecutionRecordSchema | undefined> {
  const path = await managedPath(agent.directory, `${EXECUTIONS}/${executionId}/record.json`);
  const file = await readRegularFile(path, MAX_RECORD_BYTES).catch(explainRefusedFile);
  if (!file) return undefined;
  if (OUTPUTS.some((mark) => file.bytes.includes(mark))) return readRecord(agent, executionId);
  const record = await readable(async () => RecordHeadSchema.parse(headOf(file.bytes)));
  return inPlace(agent, executionId, record);
}

const RecordHeadSchema = ExecutionRecordSchema.omit({ analysis: true });

export type ListedOutcome = Pick<
  ExecutionOutcomeSchema,
  'id' | 'target' | 'status' | 'startedAt' | 'endedAt' | 'sessionId'
>;

/** What lists tell of an execution. Fails where `readRecord` would. */
export function listedOutcome(agent: AgentFolder, executionId: string, head: RecordHead): ListedOutcome {
  const record = inPlace(agent, executionId, RecordHeadSchema.parse(head));
  const { id, target, status, startedAt, endedAt, sessionId } = record.outcome;
  return { id, target, status, startedAt, endedAt, sessionId };
}

/** The record with today's folders: its workspace can have been moved, copied or restored. */
function inPlace<Found extends RecordHead>({ id, directory }: AgentFolder, executionId: string, record: Found): Found {
  const { outcome } = record;
  const { agentDirectory = '', workspaceDirectory, outputDirectory } = outcome;
  if (outcome.id !== executionId || outcome.target.id !== id || nameOf(agentDirectory) !== nameOf(directory)) {
    throw new Refusal('AGENT_STORAGE_FAILED', 'Execution record identity does not match its directory.');
  }
  if (agentDirectory === directory) return record;
  const former = formerWorkspace([agentDirectory]) ?? agentDirectory;
  const moved = (path: string) => movedPath(path, former, dirname(dirname(directory)));
  return {
    ...record,
    outcome: {
      ...outcome,
      agentDirectory: directory,
      ...(workspaceDirectory !== undefined && { workspaceDirectory: moved(workspaceDirectory) }),
      ...(outputDirectory !== undefined && { outputDirectory: moved(outputDirectory) }),
    },
  };
}

/** The name of a folder, whatever system has written its path. */
const nameOf = (path: string) => path.split(/[\\/]/).at(-1);

async function readable<Result>(read: () => Promise<Result>): Promise<Result> {
  try {
    return await read();
  } catch (cause) {
    const detail = 'Execution record is invalid; its files have been retained for inspection.';
    throw new Refusal('AGENT_STORAGE_FAILED', detail).because(cause);
  }
}
