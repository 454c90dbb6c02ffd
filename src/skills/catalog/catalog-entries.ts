import type { Account, Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ConnectionEntrySchema } from '../../contracts/skills/catalog.js';
import type { PiPluginSchema } from '../../contracts/skills/plugins.js';
import type { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { cutText } from '../../kernel/text.js';

const MAX_NAMES = 20;

type Selection = NonNullable<AgentRecordSchema['resourceSelection']>;
type Users = (isSelected: (selection: Selection) => boolean) => string[];

/** One resource that agents can select, and which of them have. */
export type CatalogEntry =
  | { readonly list: 'plugins'; readonly entry: PiPluginSchema & { usedBy: string[] } }
  | { readonly list: 'skills'; readonly entry: LibrarySkillSchema & { usedBy: string[] } }
  | { readonly list: 'connections'; readonly entry: ConnectionEntrySchema };

export interface GlobalResources {
  readonly agents: readonly AgentRecordSchema[];
  readonly plugins: readonly PiPluginSchema[];
  readonly skills: readonly LibrarySkillSchema[];
  readonly connections: Pick<Connections, 'list' | 'connectors' | 'applicationBindings'>;
}

/** Everything in one order: packages, skills, accounts. */
export function catalogEntries({ agents, plugins, skills, connections }: GlobalResources): CatalogEntry[] {
  const usersOf: Users = (isSelected) => {
    const users = agents.filter(({ resourceSelection }) => resourceSelection && isSelected(resourceSelection));
    return shortList(users.map(({ name }) => name));
  };
  return [
    ...plugins.map((plugin): CatalogEntry => {
      const usedBy = usersOf((selection) => selection.plugins.includes(plugin.id));
      return { list: 'plugins', entry: { ...plugin, usedBy } };
    }),
    ...skills.map((skill): CatalogEntry => {
      const usedBy = usersOf((selection) => selection.skills.some(({ id }) => id === skill.id));
      return { list: 'skills', entry: { ...skill, usedBy } };
    }),
    ...connections.list().map((account): CatalogEntry => {
      return { list: 'connections', entry: connectionEntry(account, connections, usersOf) };
    }),
  ];
}

function connectionEntry(
  account: Account,
  connections: GlobalResources['connections'],
  usersOf: Users,
): ConnectionEntrySchema {
  const { id, connectorId, label, accountEmail } = account;
  const isBound = (bindings: Selection['connections']) => bindings.some(({ connectionId }) => connectionId === id);
  const granted = connections.applicationBindings().find(({ connectionId }) => connectionId === id);
  const connector = connections.connectors().find((candidate) => candidate.id === connectorId);
  return {
    id,
    label: accountEmail || label,
    connectorId,
    accountDescription: descriptionOf(account),
    applicationAllowed: granted !== undefined,
    capabilities:
      connector?.capabilities.map((capability) => ({
        id: capability.id,
        label: capability.id,
        ...(granted?.capabilities.includes(capability.id) && { allowed: true }),
      })) ?? [],
    usedBy: usersOf((selection) => isBound(selection.connections)),
  };
}

function descriptionOf({ mailConfiguration: mail, databaseConfiguration: data, accountEmail, connectorId }: Account) {
  if (mail) return `${mail.email} · IMAP ${mail.imap.host}:${mail.imap.port}`;
  if (data?.engine === 'sqlite') return `SQLite · ${data.path}`;
  if (!data) return accountEmail || connectorId;
  const engine = data.engine === 'mssql' ? 'SQL Server' : 'PostgreSQL';
  return `${engine} · ${data.host}:${data.port} / ${data.database} · ${data.username}`;
}

function shortList(names: readonly string[]): string[] {
  if (names.length <= MAX_NAMES) return [...names];
  const first = names.slice(0, MAX_NAMES).map((name) => cutText(name, { units: 40 }));
  return [...first, `+ ${names.length - MAX_NAMES} other Agents`];
}
