import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';

/** The settings that belong to a version of an agent, in the order in which changes of them are listed. */
const fields = [
  'name',
  'purpose',
  'tier',
  'new',
  'bash',
  'coding',
  'codemode',
  'ontologyAccess',
  'enabledConnectors',
  'defaultTask',
  'bundledSkills',
  'inputs',
  'outputRules',
] as const satisfies readonly (keyof AgentRecordSchema)[];

/** What one version of an agent holds: everything that may change when it improves, and nothing else of it. */
export interface AgentState {
  /** The agent's settings by the names in `fields`. `codemode` is missing where the agent's record has none. */
  readonly config: Readonly<Record<string, unknown>>;
  /** The texts of the agent's instructions, skills and scripts by their paths. */
  readonly resources: ReadonlyMap<string, string>;
}

/** What differs between two states. */
export interface StateChanges {
  readonly changedFields: string[];
  readonly changedResources: string[];
}

export function versionedConfig(agent: AgentRecordSchema): AgentState['config'] {
  const settings = fields.map((field) => [field, field === 'coding' ? (agent.coding ?? null) : agent[field]] as const);
  return Object.fromEntries(settings.filter(([, value]) => value !== undefined));
}

/** Equal for equal states, whatever the order of their settings and texts. It is stored, so it never changes. */
export const stateDigest = ({ config, resources }: AgentState): string =>
  sha256(JSON.stringify({ config: ordered(Object.entries(config)), resources: ordered([...resources]) }));

const ordered = <Value>(entries: readonly (readonly [string, Value])[]): Record<string, Value> =>
  Object.fromEntries([...entries].sort(([left], [right]) => compareTexts(left, right)));

export function changesBetween(before: AgentState, after: AgentState): StateChanges {
  const paths = new Set([...before.resources.keys(), ...after.resources.keys()]);
  return {
    changedFields: fields.filter(
      (field) => JSON.stringify(before.config[field]) !== JSON.stringify(after.config[field]),
    ),
    changedResources: [...paths].filter((path) => before.resources.get(path) !== after.resources.get(path)),
  };
}

/** What a commit says of what differs from the version before. */
export const changeLines = ({ changedFields, changedResources }: StateChanges): string[] => [
  `Changed settings: ${changedFields.join(', ') || 'none'}`,
  `Changed resources: ${changedResources.join(', ') || 'none'}`,
];
