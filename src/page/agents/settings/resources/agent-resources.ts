import type { AgentRecordSchema } from '../../../../contracts/agents/agent.js';
import { isCodemodeEnabled } from '../../../../contracts/agents/agent-configuration.js';
import {
  emptyResourceSelection,
  mainFileOf,
  type ResourceSelectionSchema,
  toolsWithSkill,
} from '../../../../contracts/agents/resource-selection.js';
import type { ResourceCatalog } from '../../../shared/resource-catalog.js';
import type { SettingChange } from '../../../shared/settings/save-changes.js';
import { agentChange } from '../agent-change.js';
import { type Edit, withItem } from '../use-edits.js';

type ProductSkills = NonNullable<ResourceSelectionSchema['bundledSkills']>;

/** All that an agent may use, as one value. */
export interface AgentResources {
  selection: ResourceSelectionSchema;
  /** Skills that come with the application. */
  productSkills: ProductSkills;
  bash: boolean;
  codemode: boolean;
}

export function savedResources(agent: AgentRecordSchema): AgentResources {
  const { resourceSelection: selection = emptyResourceSelection(), bundledSkills, bash } = agent;
  return {
    selection,
    productSkills: selection.bundledSkills ?? bundledSkills,
    bash,
    codemode: isCodemodeEnabled(agent) && selection.tools.includes('codemode'),
  };
}

const select =
  (change: (selection: ResourceSelectionSchema) => Partial<ResourceSelectionSchema>): Edit<AgentResources> =>
  (resources) => ({ ...resources, selection: { ...resources.selection, ...change(resources.selection) } });

type Account = Pick<ResourceCatalog['connections'][number], 'id' | 'capabilities'>;

/** What a person can do to these resources. Each edit says what is wanted, so that it can be made again on newer ones. */
export const edits = {
  bash:
    (bash: boolean): Edit<AgentResources> =>
    (resources) => ({ ...resources, bash }),
  /** The tool of codemode goes with it. */
  codemode:
    (codemode: boolean): Edit<AgentResources> =>
    (resources) => ({ ...edits.tool('codemode', codemode)(resources), codemode }),
  tool: (name: string, isWanted: boolean) => select(({ tools }) => ({ tools: withItem(tools, name, isWanted) })),
  plugin: (id: string, isWanted: boolean) => select(({ plugins }) => ({ plugins: withItem(plugins, id, isWanted) })),

  /** A product skill, with the tools that belong to it. */
  productSkill:
    (id: ProductSkills[number], isWanted: boolean): Edit<AgentResources> =>
    (resources) => ({
      ...select(({ tools }) => ({ tools: toolsWithSkill(tools, id, isWanted) }))(resources),
      productSkills: withItem(resources.productSkills, id, isWanted),
    }),
  /** A skill in the agent's own folder, which it has unless that is switched off. */
  ownSkill: (path: string, isWanted: boolean) =>
    select(({ disabledSkills = [] }) => ({ disabledSkills: withItem(disabledSkills, path, !isWanted) })),
  /** A skill of the library, which an import can have brought switched off. */
  librarySkill: (id: string, version: string, isWanted: boolean) =>
    select(({ skills, disabledSkills }) => ({
      skills: [...skills.filter((skill) => skill.id !== id), ...(isWanted ? [{ id, version }] : [])],
      ...(disabledSkills && { disabledSkills: withItem(disabledSkills, mainFileOf(id), false) }),
    })),
  skillVersion: (id: string, version: string) =>
    select(({ skills }) => ({ skills: skills.map((skill) => (skill.id === id ? { id, version } : skill)) })),

  /** An account, with what the user has allowed of it, or all that it can do as long as nothing is. */
  account: ({ id, capabilities: offered }: Account, isWanted: boolean) => {
    const allowed = offered.filter((capability) => capability.allowed);
    const capabilities = (allowed.length > 0 ? allowed : offered).map((capability) => capability.id);
    return select(({ connections }) => ({
      connections: [
        ...connections.filter(({ connectionId }) => connectionId !== id),
        ...(isWanted ? [{ connectionId: id, capabilities }] : []),
      ],
    }));
  },
  /** An account that may do nothing is none. */
  capability: (connectionId: string, capability: string, isWanted: boolean) =>
    select(({ connections }) => ({
      connections: connections
        .map((binding) =>
          binding.connectionId === connectionId
            ? { connectionId, capabilities: withItem(binding.capabilities, capability, isWanted) }
            : binding,
        )
        .filter(({ capabilities }) => capabilities.length > 0),
    })),
} as const;

const isEqual = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** Nothing when everything is as it was, order included. */
export function resourcesChange(
  agent: AgentRecordSchema,
  resources: AgentResources,
  { connections: accounts }: Pick<ResourceCatalog, 'connections'>,
): SettingChange | undefined {
  const saved = savedResources(agent);
  if (isEqual(saved, resources)) return undefined;
  const { selection, productSkills, bash, codemode } = resources;
  const { disabledSkills, connections } = selection;
  const connectors = connections.flatMap(
    ({ connectionId }) => accounts.find(({ id }) => id === connectionId)?.connectorId ?? [],
  );
  return agentChange(agent, {
    resourceSelection: {
      ...selection,
      ...(!isEqual(productSkills, saved.productSkills) && { bundledSkills: productSkills }),
      ...(disabledSkills && { disabledSkills: disabledSkills.filter((path) => !isProductSkill(path)) }),
    },
    ...(bash !== saved.bash && { bash }),
    ...(codemode !== saved.codemode && { codemode }),
    enabledConnectors: [...new Set([...agent.enabledConnectors, ...connectors])],
  });
}

const isProductSkill = (path: string) => path.startsWith('predefine-skills/');
