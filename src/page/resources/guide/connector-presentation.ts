import type {
  ConnectorDefinitionSchema,
  LegacyConnectorDefinitionSchema,
} from '../../../contracts/connections/drafts.js';
import { ghAccess as accessOf, type GhResource } from '../../../contracts/connections/github.js';
import type { TransportDefinitionSchema } from '../../../contracts/connections/transport-definition.js';

/** A connector in plain words. Nothing of it is translated: it is the definition's own text. */
export interface ConnectorPresentation {
  description: string;
  settings: readonly { label: string; value: string }[];
  instructions: string;
  /** What its accounts can do, in the order in which its operations need it. */
  capabilities: readonly string[];
}

export const ghAccess = (resource: GhResource): 'read' | 'write' => accessOf[resource];

export const connectorPresentation = (definition: ConnectorDefinitionSchema): ConnectorPresentation =>
  definition.transport === 'gh-rest' ? presentGithub(definition) : presentTransport(definition);

function presentGithub({ task, repository, operations }: LegacyConnectorDefinitionSchema): ConnectorPresentation {
  const target = repository ? `Restricted to ${repository}.` : 'Target is chosen per task.';
  return {
    description: `${task || joined(operations)} ${target}`,
    settings: [
      { label: 'Transport', value: 'CLI' },
      { label: 'Command', value: 'gh' },
      { label: 'Auth command', value: 'gh auth login' },
    ],
    instructions:
      'Use the command’s existing sign-in. Complete authentication outside chat, then prepare the connection.',
    capabilities: capabilitiesOf(operations.map(({ resource }) => ghAccess(resource))),
  };
}

function presentTransport(definition: TransportDefinitionSchema): ConnectorPresentation {
  const { description, transport, executable = '', baseUrl = '', auth, operations } = definition;
  const place =
    transport === 'cli'
      ? [
          { label: 'Command', value: executable },
          { label: 'Auth command', value: auth.command?.join(' ') ?? 'Use the authentication instructions' },
        ]
      : [{ label: 'Base URL', value: baseUrl }];
  return {
    description: description || joined(operations),
    settings: [
      { label: 'Transport', value: transport.toUpperCase() },
      ...place,
      { label: 'Authentication', value: auth.kind },
    ],
    instructions: auth.instructions,
    capabilities: capabilitiesOf(operations.map(({ access }) => access)),
  };
}

const joined = (operations: readonly { description: string }[]): string =>
  operations.map(({ description }) => description).join('. ');

const capabilitiesOf = (accesses: readonly ('read' | 'write')[]): string[] => [
  ...new Set(accesses.map((access) => `connector.${access}`)),
];
