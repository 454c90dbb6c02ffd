import type { AgentStore } from '../agents/service.js';
import type { ConnectedAccounts } from '../connections/service.js';
import { type ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import type { SettingsStore } from '../settings/service.js';
import type { FileAccessAuthorizer } from './access-questions.js';

export interface FileAccessServices {
  readonly store: Pick<SettingsStore, 'workspace'>;
  readonly agents: Pick<AgentStore, 'get'>;
  /** Knows whose data went into the published files. */
  readonly outputs: {
    connectionSourcesForFiles(paths: readonly string[], workspace: string): Promise<ConnectionBindingsSchema>;
  };
  readonly accounts: Pick<ConnectedAccounts, 'guard'>;
}

/** Agents read files of the selected workspace only. A run that reads what came from an account counts as having seen it. */
export const fileAccess =
  ({ store, agents, outputs, accounts }: FileAccessServices): FileAccessAuthorizer =>
  async (context, paths, workspace) => {
    if (context.ephemeral) return true;
    if (workspace !== store.workspace()) return false;
    const { directory, connectionSources = [] } = await agents.get(context.id);
    if (directory !== context.cwd) return false;
    const sources = async () =>
      mergeConnectionSources(connectionSources, await outputs.connectionSourcesForFiles(paths, workspace));
    await accounts.guard(context, sources, async () => {}, { freshAccess: false });
    return true;
  };
