import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { SettingsSchema } from '../../../contracts/settings/settings.js';
import type { ChatStore } from '../../chat/store/chat-store.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import { defaultLibraryView, type LibraryView } from '../../shared/library-view.js';
import type { ResourcesSection } from '../../shared/setup-navigation.js';

export type TabId = 'chat' | 'agents' | 'output' | 'connections' | 'configuration';

/** Everything that the main window knows apart from its conversations. */
export interface RootState {
  settings: SettingsSchema | undefined;
  /** Once set, the window shows nothing else. */
  fatalError: string;
  provider: providerStatus | undefined;
  providerError: string;
  /** Whether the first-run setup fills the Chat tab; undecided until the model and the agents are known. */
  modelSetup: boolean | undefined;
  /** Belongs to one workspace. */
  chats: ChatStore;

  agents: readonly AgentDirectoryRow[];
  directoryError: string;
  directoryLoading: boolean;

  tab: TabId;
  /** Whose conversation the Agents tab shows. */
  selected: ChatTarget | undefined;
  libraryView: LibraryView;
  /** The agent used last, and the key of the list in which that was noted. */
  recent: { key: string; id: string };
  outputAgent: AgentDirectoryRow | undefined;
  /** Rises with every request to show an agent's output, so that the screen starts anew. */
  outputNavigation: number;
  resourcesSection: ResourcesSection;
  accountFocus: { connectionId: string; nonce: number } | undefined;

  analysis: { agentId: string; name: string; executionId?: string } | undefined;
  preview: { path: string; sha?: string } | undefined;
  setupAgent: AgentDirectoryRow | undefined;
  /** What a click on a notification could not do. */
  desktopMessage: string;
}

/** What belongs to one workspace and is gone with it. */
export const emptyWorkspace = {
  agents: [],
  selected: undefined,
  outputAgent: undefined,
  libraryView: defaultLibraryView,
} as const satisfies Partial<RootState>;

/** What shows files or accounts that may lie elsewhere after a change of folders. */
export const closedDialogs = {
  analysis: undefined,
  preview: undefined,
  setupAgent: undefined,
  accountFocus: undefined,
} as const satisfies Partial<RootState>;

export const initialState = (chats: ChatStore): RootState => ({
  settings: undefined,
  fatalError: '',
  provider: undefined,
  providerError: '',
  modelSetup: undefined,
  chats,
  ...emptyWorkspace,
  directoryError: '',
  directoryLoading: true,
  tab: 'chat',
  recent: { key: '', id: '' },
  outputNavigation: 0,
  resourcesSection: 'connections',
  ...closedDialogs,
  desktopMessage: '',
});

/** The folder of the workspace, null for the application's own. */
export const workspaceOf = (settings?: SettingsSchema): string | null => settings?.workspaceDirectory || null;

/** Where the page keeps which agents of the workspace were used last. */
export const recencyKey = ({ settings }: Readonly<RootState>): string => `recent-agents:${workspaceOf(settings) ?? ''}`;

/** The row of an agent as the directory has it now. */
export const rowOf = ({ agents }: Readonly<RootState>, id: string): AgentDirectoryRow | undefined =>
  agents.find((agent) => agent.id === id);
