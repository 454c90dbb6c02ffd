import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { CapabilityStateSchema } from '../../contracts/agents/capabilities.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { StoredFileError } from '../../kernel/json-store.js';
import { managedPath } from '../../kernel/managed-path.js';
import { cutText } from '../../kernel/text.js';
import { textFile } from '../../kernel/text-file.js';

const MAX_BYTES = 16_384;

const statePath = ({ directory }: AgentRecordSchema) => managedPath(directory, '.ruravo/capability-state.json', true);

/** What the agent said last, as it counts now. `fingerprint` is that of the agent as it is. */
export async function readState(agent: AgentRecordSchema, fingerprint: string): Promise<CapabilityStateSchema> {
  const path = await statePath(agent);
  const text = await textFile(path, MAX_BYTES);
  if (!text) return configuredState(agent, fingerprint);
  const state = parsed(path, text);
  if (state.agentId !== agent.id) {
    throw new Refusal('AGENT_INVALID', 'Capability state belongs to another Agent.');
  }
  const isStale = state.fingerprint !== fingerprint || Date.parse(state.expiresAt ?? '') <= Date.now();
  return isStale ? { ...state, status: 'stale' } : state;
}

export async function writeState(agent: AgentRecordSchema, state: CapabilityStateSchema): Promise<void> {
  const path = await statePath(agent);
  await sweepStaged(path);
  await atomicFile(path, JSON.stringify(state));
}

function parsed(path: string, text: string): CapabilityStateSchema {
  try {
    return CapabilityStateSchema.parse(JSON.parse(text));
  } catch (cause) {
    throw new StoredFileError('invalid', `${path} is not valid.`, [], { cause });
  }
}

const configuredState = ({ id, purpose }: AgentRecordSchema, fingerprint: string): CapabilityStateSchema => ({
  version: 1,
  agentId: id,
  revision: 0,
  summary: cutText(purpose, { units: 900 }),
  limitations: 'Configured capability only; current task coverage has not been observed.',
  status: 'configured',
  updatedAt: null,
  expiresAt: null,
  fingerprint,
  evidence: [],
});
