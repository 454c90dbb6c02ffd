import { type CapabilitySchema, ConnectorSchema } from '../../contracts/connections/connector.js';
import type { ConnectorDefinitionSchema, ConnectorDraftSchema } from '../../contracts/connections/drafts.js';
import { ghAccess } from '../../contracts/connections/github.js';
import { hasRepeats } from '../../contracts/identifiers.js';
import { sha256 } from '../../kernel/json.js';

export type ConnectorRegistry = ReadonlyMap<string, ConnectorSchema>;

/** The connectors that come with the application. */
export function builtInConnectors(descriptions: readonly ConnectorSchema[]): ConnectorRegistry {
  const registry = new Map<string, ConnectorSchema>();
  for (const description of descriptions) {
    const connector = ConnectorSchema.parse(description);
    const { id, capabilities, configurationFields = [] } = connector;
    const names = [capabilities.map((capability) => capability.id), configurationFields.map(({ key }) => key)];
    if (registry.has(id) || names.some(hasRepeats)) {
      throw new Error('Duplicate connector or capability ID');
    }
    registry.set(id, connector);
  }
  return registry;
}

/** The registry with the user's own connectors that are active. Throws for drafts that are not what they say. */
export function withDrafts(builtIn: ConnectorRegistry, drafts: readonly ConnectorDraftSchema[]): ConnectorRegistry {
  const registry = new Map(builtIn);
  const known = new Set(builtIn.keys());
  for (const draft of drafts) {
    const { id } = draft.definition;
    if (known.has(id) || draft.hash !== definitionHash(draft.definition)) {
      throw new Error('Invalid connector definition identity');
    }
    known.add(id);
    if (draft.active && !draft.archived) registry.set(id, draftDescription(draft));
  }
  return registry;
}

/**
 * What the user approves when activating a definition, and what stored drafts are checked against. It counts on the schemas
 * to keep the order of fields, so changing that order would lock everybody out of their accounts.
 */
export const definitionHash = (definition: ConnectorDefinitionSchema): string => sha256(JSON.stringify(definition));

/** What a connector of the user's own offers, active or not. */
export function draftDescription({ definition, hash }: ConnectorDraftSchema): ConnectorSchema {
  const isLegacy = definition.transport === 'gh-rest';
  const target = isLegacy ? (definition.repository ?? 'task-selected targets') : definition.label;
  const accesses = isLegacy
    ? definition.operations.map(({ resource }) => ghAccess[resource])
    : definition.operations.map(({ access }) => access);
  return {
    id: definition.id,
    pluginId: definition.id,
    version: hash,
    label: definition.label,
    capabilities: [...new Set(accesses)].map(
      (access): CapabilitySchema => ({
        id: `connector.${access}`,
        label: `${access === 'read' ? 'Read' : 'Change'} ${target}`,
        requiredScopes: [isLegacy ? 'gh.session' : 'connector.session'],
        access,
      }),
    ),
  };
}
