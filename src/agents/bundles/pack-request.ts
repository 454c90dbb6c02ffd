import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { AgentConfigurationSchema } from '../../contracts/agents/agent-configuration.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { isResourcePath } from '../../formats/agent-resources.js';
import { builtinFor } from '../resources/built-in-resources.js';
import { ownResources } from '../resources/own-resources.js';
import { versionFolder } from '../resources/version-folder.js';
import type { TransferServices } from './agent-transfer.js';
import { packTexts } from './bundle-contents.js';
import type { PackRequest } from './pack-bundle.js';

/** Gathers what only the host knows of an agent; its files are read later. */
export async function packRequest(services: TransferServices, agentId: string, path: string): Promise<PackRequest> {
  const agent = await services.agents.get(agentId);
  const texts = agent.ownership === 'system' ? builtinFor(agent) : null;
  const fields = Object.keys(AgentConfigurationSchema.shape) as (keyof AgentConfigurationSchema)[];
  const config = AgentConfigurationSchema.parse(Object.fromEntries(fields.map((field) => [field, agent[field]])));
  const { resourceSelection: selection } = config;
  return {
    path,
    config,
    icon: agent.icon,
    connectionRequirements: agent.connectionRequirements,
    ...(agent.harnessResources && !texts ? await improvedFiles(agent) : { directory: agent.directory, places }),
    texts: texts && packTexts([...texts].filter(([path]) => isResourcePath(path))),
    skills: await skillsOf(services, selection?.skills ?? []),
    plugins: await pluginsOf(services, selection?.plugins ?? []),
    ...accountsOf(services, selection?.connections ?? config.connections ?? []),
  };
}

const places = ['AGENTS.md', 'skills', 'scripts'];

/** The folder in which an improved agent has the texts of its version and its other files together. It has no empty ones. */
async function improvedFiles(agent: AgentRecordSchema): Promise<Pick<PackRequest, 'directory' | 'places'>> {
  const { texts: resources, files } = await ownResources(agent);
  const used = new Set([...resources.keys(), ...files.map(({ path }) => path)].map((path) => path.split('/')[0]));
  return {
    directory: await versionFolder(agent.directory, { resources, files }),
    places: places.filter((place) => used.has(place)),
  };
}

type Selected = NonNullable<AgentConfigurationSchema['resourceSelection']>;

/** One after the other: the texts of a hundred skills at once would hold up everybody else. */
async function skillsOf({ skills }: TransferServices, selected: Selected['skills']): Promise<PackRequest['skills']> {
  const packed: PackRequest['skills'][number][] = [];
  for (const skill of selected) {
    const [found] = await skills.library.transfer({ skills: [skill] });
    if (!found) continue;
    const { files, ...known } = found;
    packed.push({ ...known, texts: files && packTexts(files) });
  }
  return packed;
}

async function pluginsOf({ skills }: TransferServices, selected: Selected['plugins']): Promise<PackRequest['plugins']> {
  const installed = selected.length > 0 ? await skills.plugins.inventory() : [];
  return selected.map((id) => {
    const plugin = installed.find((candidate) => candidate.id === id);
    return plugin ? { id, path: plugin.path, enabled: plugin.enabled } : { id };
  });
}

/** The accounts by their names; how they are reached stays here. */
function accountsOf(
  { connections }: TransferServices,
  bindings: ConnectionBindingsSchema,
): Pick<PackRequest, 'connections' | 'missingConnections'> {
  const accounts = connections.list();
  const isKnown = ({ connectionId }: ConnectionBindingsSchema[number]) =>
    accounts.some(({ id }) => id === connectionId);
  return {
    connections: accounts.flatMap(
      ({ id, connectorId, label, accountEmail, mailConfiguration, databaseConfiguration }) => {
        const bound = bindings.find(({ connectionId }) => connectionId === id);
        const account = accountEmail ?? mailConfiguration?.email ?? databaseConfiguration?.username;
        return bound ? [{ id, connectorId, label, account, capabilities: bound.capabilities }] : [];
      },
    ),
    missingConnections: bindings
      .filter((binding) => !isKnown(binding))
      .map(({ connectionId, capabilities }) => `Missing connection: ${connectionId} (${capabilities.join(', ')})`),
  };
}
