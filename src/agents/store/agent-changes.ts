import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentUpdateSchema } from '../../contracts/agents/agent-changes.js';
import { canEditAgentField } from '../../contracts/agents/editable-fields.js';
import { conflict } from '../../contracts/agents/refusals.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
  sameBindings,
} from '../../contracts/connections/connection-bindings.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import { definedFields } from '../../kernel/records.js';
import { requireEditable, requireRevision, revisedAgent } from './registry.js';

/** The agent with other settings. `sources` are the accounts whose data went into the request. */
export function updatedAgent(
  agent: AgentRecordSchema,
  { expectedRevision, patch }: AgentUpdateSchema,
  sources: ConnectionBindingsSchema,
): AgentRecordSchema {
  const fields = definedFields(patch);
  const allowed = Object.keys(fields).every((field) => canEditAgentField(agent, field));
  if (allowed) requireRevision(agent, expectedRevision);
  else requireEditable(agent, expectedRevision);
  return revisedAgent(agent, {
    ...fields,
    ...(sources.length > 0 && { connectionSources: mergeConnectionSources(agent.connectionSources ?? [], sources) }),
    // The user agreed to these accounts and this model only.
    ...(('connections' in fields || 'tier' in fields) && { connectionConsent: null }),
  });
}

/** The agent with the user's approval to send data of its accounts to a model, or without one. */
export function consentedAgent(
  agent: AgentRecordSchema,
  expectedRevision: number,
  consent: ConnectionConsentSchema | null,
  expectedDirectory = agent.directory,
): AgentRecordSchema {
  if (agent.revision !== expectedRevision || agent.directory !== expectedDirectory) {
    throw conflict('Agent changed. Preview its disclosure again before approving.');
  }
  if (consent && !sameBindings(consent.bindings, agent.connections ?? [])) {
    throw conflict('Connected accounts changed. Preview disclosure again.');
  }
  return revisedAgent(agent, { connectionConsent: consent });
}

/** The agent with a note of whose data went into its files. The same agent when that is known already. */
export function tracedAgent(
  agent: AgentRecordSchema,
  expectedDirectory: string,
  sources: ConnectionBindingsSchema,
): AgentRecordSchema {
  if (agent.directory !== expectedDirectory) throw conflict('Agent directory changed.');
  const known = agent.connectionSources ?? [];
  const connectionSources = mergeConnectionSources(known, sources);
  return sameBindings(connectionSources, known) ? agent : { ...agent, connectionSources };
}
