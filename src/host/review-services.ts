import type { AgentSessions, AgentStore } from '../agents/service.js';
import type { ReviewServices } from '../connections/service.js';
import type { AgentRuntime } from '../executions/service.js';
import { effectiveProfile, type Providers } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';

interface Parts extends Pick<ReviewServices, 'connections' | 'workspaceDirectory'>, Pick<Providers, 'catalog'> {
  readonly store: SettingsStore;
  readonly agents: AgentStore;
  readonly sessions: AgentSessions;
  readonly runtime: AgentRuntime;
}

/** What the user's approvals to show account data to a model depend on. */
export const reviewServices = ({ store, catalog, sessions, runtime, ...parts }: Parts): ReviewServices => ({
  ...parts,
  async destinationOf({ tier }) {
    const profileNow = () => effectiveProfile(store.get(), tier ?? undefined);
    const { provider, model } = profileNow();
    const destination = await catalog.destination(provider, model);
    const now = profileNow();
    return now.provider === provider && now.model === model ? destination : null;
  },
  async resetSession({ id, directory }) {
    await runtime.cancelTarget(id);
    runtime.newSession(id, directory);
    await sessions.invalidate(id);
  },
});
