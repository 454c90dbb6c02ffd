import { accountsWhileCoding, inputWarnings, isBoundWhileCoding } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { Refusal } from '../../contracts/operation.js';
import { effectiveProfile } from '../../models/service.js';
import type { AgentDemand, Demand } from './demand.js';
import { taskOf } from './task.js';

/** The agent as it is when its resources are read. */
export async function readAgent({ services, request, call: { trialGuard } }: Demand) {
  const { id } = request.target;
  refuseArchived(await services.agents.get(id)); // whatever state its resources are in
  const snapshot = await services.resources.snapshot(id);
  const { agent } = snapshot;
  refuseArchived(agent);
  const isTried =
    !trialGuard ||
    (trialGuard.agentId === agent.id &&
      trialGuard.expectedRevision === agent.revision &&
      trialGuard.improvementId === agent.activeImprovementId);
  if (!isTried) throw new Refusal('AGENT_CONFLICT', 'Improvement changed before trial preparation.');
  return snapshot;
}

function refuseArchived({ archived }: AgentRecordSchema): void {
  if (archived) throw new Refusal('AGENT_CONFLICT', 'Restore this archived Agent before starting work.');
}

export async function leaveOutUnreadableInputs(agent: AgentRecordSchema) {
  const warnings = await inputWarnings(agent);
  const missing = new Set(warnings.map(({ field }) => field));
  const inputs = agent.inputs.filter((_, index) => !missing.has(`inputs.${index}`));
  return { inputs, inputWarnings: warnings.map(({ message }) => message) };
}

export function refuseAccountsWhileCoding({ agent, request }: AgentDemand): void {
  const namesAccounts = !!agent.coding && !!request.connectionIds?.length;
  if (namesAccounts || isBoundWhileCoding(agent)) throw new Refusal('AGENT_PROTECTED', accountsWhileCoding);
}

export function chooseTask({ agent, request }: AgentDemand): string {
  const task = taskOf(request, agent);
  if (task.trim() !== '') return task;
  const detail = 'Conversation requires a prompt; activation requires a prompt or saved defaultTask.';
  throw new Refusal('INVALID_REQUEST', detail, ['prompt']);
}

export async function chooseProfile({
  services,
  agent,
  request,
}: AgentDemand): Promise<ExecutionOutcomeSchema['effective']> {
  const profile = effectiveProfile(services.store.get(), request.tier ?? agent.tier ?? undefined);
  const credential = await services.credential(profile.provider);
  if (!credential?.present) throw new Refusal('PROVIDER_CREDENTIAL_MISSING', undefined, ['tier']);
  const known = await services.catalog.has(profile.provider, profile.model);
  if (known === false) throw new Refusal('MODEL_UNAVAILABLE', undefined, ['tier']);
  return profile;
}
