import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import { entryAt, managedPath } from '../../kernel/managed-path.js';
import { outputRoot } from '../../kernel/output-root.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AgentTransfer } from './agent-transfer.js';

export interface LastCopyServices {
  readonly transfer: Pick<AgentTransfer, 'export'>;
  readonly store: Pick<SettingsStore, 'dataDirectory' | 'outputPlace'>;
}

/** Puts the agent among its own outputs, which outlast it, as a file that can be imported. */
export async function keepLastCopy(
  { transfer, store }: LastCopyServices,
  { id, directory, connectionSources = [] }: AgentRecordSchema,
): Promise<void> {
  if (!(await entryAt(directory))) return; // nothing is left of it
  if (connectionSources.length > 0) throw new Refusal('AGENT_PROTECTED', PRIVATE); // all agents read outputs
  const root = await outputRoot({ dataDirectory: store.dataDirectory(), ...store.outputPlace() }, true);
  const name = `${basename(directory)}-${randomUUID().slice(0, 8)}.json`;
  await transfer.export({ agentId: id, path: await managedPath(root, `agents/${id}/${name}`, true) });
}

const PRIVATE =
  'This Agent can hold data of connected accounts, so no copy of it may stay among the outputs. The user deletes it in Agents, or it is archived.';
