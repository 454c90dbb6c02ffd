import { createContext, use } from 'react';
import type { ModelTierSchema } from '../../contracts/models/provider.js';
import type { providerStatus } from '../../contracts/models/provider-status.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import type { AgentDirectoryRow } from './agent-directory.js';
import type { ChatStore } from './chat-store.js';
import { ask, type ChatTarget, create } from './chat-target.js';
import type { Visits } from './places.js';
import { type Facts, useStore } from './store.js';

/** What the main window knows, and keeps true, for all its screens. They hold ids and look up the rest here. */
export interface WorkspaceState {
  settings: SettingsSchema | undefined;
  provider: providerStatus | undefined;
  /** Belongs to one workspace. */
  chats: ChatStore;
  agents: readonly AgentDirectoryRow[];
  directoryError: string;
  directoryLoading: boolean;
  /** Whose conversation the Agents tab shows. */
  selected: string | undefined;
  /** The `selected` agent as the last page knew it, until the agents have been read. */
  remembered: ChatTarget | undefined;
  visits: Visits;
}

type Agent = Pick<AgentDirectoryRow, 'id' | 'revision'>;

/** The facts, and what screens do about them that concerns the whole window. */
export interface Workspace {
  readonly store: Facts<WorkspaceState>;
  /** To be told when a screen has changed agents: those that it knows are read again much sooner than all. */
  readonly directory: { refresh(): Promise<void>; renew(ids: readonly string[]): Promise<void> };
  /** To be told when an action of a screen has brought a newer status. */
  readonly provider: { replace(status: providerStatus): void };
  readonly actions: {
    reportFollowup(prompt: string, agentId?: string): void;
    runSavedTask(agent: AgentDirectoryRow): void;
    /** Rejects with the reason, as does `deleteAgent`. */
    changeProfile(agent: Agent, tier: ModelTierSchema | null): Promise<void>;
    deleteAgent(agent: Agent): Promise<void>;
  };
}
export const WorkspaceContext = createContext<Workspace | undefined>(undefined);

export function useWorkspace(): Workspace {
  const workspace = use(WorkspaceContext);
  if (!workspace) throw new Error('This view belongs into the main window.');
  return workspace;
}

/** Draws the view again when what it selects has changed: `useFact(({ agents }) => agents)`. */
export const useFact = <Part>(select: (state: Readonly<WorkspaceState>) => Part): Part =>
  useStore(useWorkspace().store, select);

export function useSettings(): SettingsSchema {
  const settings = useFact((state) => state.settings);
  if (!settings) throw new Error('No screen is shown before the settings are known.');
  return settings;
}

/** The folder of the workspace, null for the application's own. */
export const workspaceOf = (settings?: SettingsSchema): string | null => settings?.workspaceDirectory || null;

/** Where the page keeps which agents of the workspace were used last: the key for `orderRecent`. */
export const recencyKey = ({ settings }: Pick<WorkspaceState, 'settings'>): string =>
  `recent-agents:${workspaceOf(settings) ?? ''}`;

/** The row of an agent as the directory has it now. */
export const rowOf = ({ agents }: Pick<WorkspaceState, 'agents'>, id: string): AgentDirectoryRow | undefined =>
  agents.find((agent) => agent.id === id);

/** Whom a message to this agent is for, also before the agents have been read. */
export const targetOf = (state: Readonly<WorkspaceState>, id: string): ChatTarget | undefined =>
  rowOf(state, id) ?? [ask, create, state.remembered].find((target) => target?.id === id);
