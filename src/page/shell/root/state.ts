import type { ChatStore } from '../../shared/chat-store.js';
import type { Dialogs } from '../../shared/places.js';
import type { WorkspaceState } from '../../shared/workspace.js';

export interface OpenDialog {
  id: keyof Dialogs;
  /** As the dialog wants to be told: `Navigation.open` takes nothing else. */
  target: object;
  /** Differs for each dialog that begins anew. */
  number: number;
}

/** Everything that the main window knows apart from its conversations. */
export interface RootState extends WorkspaceState {
  /** Once set, the window shows nothing else. */
  fatalError: string;
  providerError: string;
  /** Whether the first-run setup fills the Chat tab; undecided until the model and the agents are known. */
  modelSetup: boolean | undefined;

  tab: string;
  /** The last one stands above the others. */
  dialogs: readonly OpenDialog[];
  /** The agent used last, and the key of the list in which that was noted. */
  recent: { key: string; id: string };
  /** What a click on a notification could not do. */
  desktopMessage: string;
}

/** What belongs to one workspace and is gone with it. */
export const emptyWorkspace = {
  agents: [],
  selected: undefined,
  remembered: undefined,
  visits: {},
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
  dialogs: [],
  recent: { key: '', id: '' },
  desktopMessage: '',
});
