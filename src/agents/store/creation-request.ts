import type { z } from 'zod';
import { AgentCreateSchema } from '../../contracts/agents/agent-changes.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import { sha256 } from '../../kernel/json.js';
import type { NewAgent } from './publication.js';
import { defaultSelection } from './system-agents.js';

/** Where a new agent comes from, when the user has not simply described it. */
export interface CreationOrigin {
  /** The accounts whose data went into the request. */
  readonly sources?: ConnectionBindingsSchema;
  /** The file that the agent comes from, and what else that brings. */
  readonly imported?: { readonly fingerprint: string; readonly prepare: NonNullable<NewAgent['prepare']> };
}

export interface CreationRequest extends CreationOrigin {
  readonly key: string;
  /** Recognise the same request when it is repeated. The first one is kept; an older receipt may hold the other. */
  readonly digests: readonly [string, ...string[]];
  readonly definition: AgentCreateSchema;
}

type Sent = z.input<typeof AgentCreateSchema>;

export function creationRequest(sent: Sent, key: string, origin: CreationOrigin): CreationRequest {
  const asked = AgentCreateSchema.parse(sent);
  const definition = sent.resourceSelection ? asked : { ...asked, resourceSelection: defaultSelection(asked) };
  if (key.length === 0 || key.length > 120) {
    throw new Refusal('AGENT_INVALID', 'Supply an idempotency key of at most 120 characters.');
  }
  const { sources } = origin;
  const digest = digestOf(sent, origin);
  // Agents once had Bash unless told otherwise.
  const digests =
    sent.bash === undefined ? ([digest, digestOf({ ...sent, bash: true }, { sources })] as const) : ([digest] as const);
  return { ...origin, key, digests, definition };
}

/** Leaving a field out and sending what that means are the same request. */
function digestOf(sent: Sent, { sources = [], imported }: CreationOrigin): string {
  const definition: Partial<AgentCreateSchema> = AgentCreateSchema.parse(sent);
  if (sent.resourceSelection === undefined) delete definition.resourceSelection;
  if (definition.bundledSkills?.length === 0) delete definition.bundledSkills;
  if (definition.enabledConnectors?.length === 0) delete definition.enabledConnectors;
  if (definition.ontologyAccess === 'read') delete definition.ontologyAccess;

  const content = imported
    ? { definition, importFingerprint: imported.fingerprint }
    : sources.length > 0
      ? { definition, inheritedSources: mergeConnectionSources(sources, []) }
      : definition;
  return sha256(JSON.stringify(content));
}
