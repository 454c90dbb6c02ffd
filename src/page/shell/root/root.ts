import type { AgentStateEvent } from '../../../contracts/agents/agent-state-event.js';
import type { ExecutionEvent } from '../../../contracts/executions/execution-event.js';
import type { SettingsSchema } from '../../../contracts/settings/settings.js';
import type { Bridge } from '../../shared/bridge.js';
import type { ChatStore } from '../../shared/chat-store.js';
import { ask, type ChatTarget } from '../../shared/chat-target.js';
import { Store } from '../../shared/store.js';
import { rowOf, type Workspace, workspaceOf } from '../../shared/workspace.js';
import type { Registry } from '../registry.js';
import { Actions } from './actions.js';
import { DesktopNavigation } from './desktop-navigation.js';
import { DirectoryReader } from './directory-reader.js';
import { continueHandoffs } from './handoff.js';
import { keepScreen, lastScreen } from './last-screen.js';
import { Navigation } from './navigation.js';
import { ProviderReader } from './provider-reader.js';
import { type Readiness, readinessOf } from './readiness.js';
import { emptyWorkspace, initialState, type RootState } from './state.js';

/** Makes the conversations of one workspace. The callback tells at any time whether a target can be sent to. */
export type CreateChats = (api: Bridge, readiness: (target?: ChatTarget) => Readiness) => ChatStore;

interface Surroundings {
  /** What the window consists of. */
  registry: Pick<Registry, 'tabs' | 'dialogs'>;
  createChats: CreateChats;
  /** Gets "focus" and "online" when the page may have missed something. */
  window: EventTarget;
  isDialogOpen: () => boolean;
}

/** The facts of the main window and what keeps them true. Views read the store and call the members. */
export class Root implements Workspace {
  readonly store: Store<RootState>;
  readonly directory: DirectoryReader;
  readonly provider: ProviderReader;
  readonly navigation: Navigation;
  readonly actions: Actions;
  readonly #desktop: DesktopNavigation;
  /** After the start, resolves when the settings are known, or why not. */
  opened: Promise<void> = Promise.resolve();
  #endHandoffs = () => {};

  constructor(
    readonly api: Bridge,
    private readonly around: Surroundings,
  ) {
    const store = new Store(initialState(this.#newChats()));
    this.store = store;
    this.directory = new DirectoryReader(api, store, () => this.#decideSetup());
    this.provider = new ProviderReader(api, store, (first) => {
      // Another model can make agents ready. The first status joins the read with which the page starts.
      if (!first) void this.directory.refresh();
      this.#decideSetup();
    });
    this.navigation = new Navigation(store, this.directory, this.provider, around.registry);
    this.actions = new Actions(api, store, this.directory, this.provider, this.navigation);
    this.#desktop = new DesktopNavigation(api, store, this.directory, this.navigation, around.isDialogOpen);
  }

  /** Begins to read and to listen, and gives what ends it. */
  start(): () => void {
    const { api, directory, provider } = this;
    this.#endHandoffs = continueHandoffs(this.store, directory, this.store.state.chats);
    const ended = new AbortController();
    for (const event of ['focus', 'online']) {
      this.around.window.addEventListener(event, () => void this.#comeBack(), { signal: ended.signal });
    }
    const ends = [
      keepScreen(this.store),
      api.onSettingsChanged((settings) => {
        this.#take(settings);
        void provider.refresh();
        if (this.store.state.directoryError) void directory.refresh(); // the same workspace folder may have been made anew
      }),
      api.onAgentStateChanged((event) => this.#onAgentState(event)),
      api.onExecutionEvent((event) => this.#onExecution(event)),
      () => ended.abort(),
      () => this.#endHandoffs(),
      () => this.#desktop.close(),
      () => directory.close(),
      () => provider.close(),
    ];
    void directory.refresh(0);
    void provider.refresh();
    this.opened = this.#open();
    return () => {
      for (const end of ends) end();
    };
  }

  async #open(): Promise<void> {
    const answer = await this.api.invoke('settings.get', {}).catch(() => undefined);
    if (!answer?.ok) this.store.set({ fatalError: answer?.error.message ?? unreachable });
    else if (!this.store.state.settings) this.#take(answer.data); // else a change has come meanwhile, which is newer
  }

  /** The window was away, and so may have been the events. */
  async #comeBack(): Promise<void> {
    const { settings } = this.store.state;
    if (!settings) return; // still opening
    try {
      const [fresh, provider] = await Promise.all([
        this.api.invoke('settings.get', {}),
        this.api.invoke('provider.status', {}),
      ]);
      if (!fresh.ok) {
        this.store.set({ directoryError: fresh.error.message });
        return;
      }
      if (this.store.state.settings === settings) this.#take(fresh.data);
      if (provider.ok) this.provider.replace(provider.data);
      void this.directory.look();
    } catch {
      this.store.set({ directoryError: cannotRefresh });
    }
  }

  /** Another workspace takes everything with it that belonged to the old one. */
  #take(settings: SettingsSchema): void {
    const { settings: old, visits } = this.store.state;
    if (JSON.stringify(old) === JSON.stringify(settings)) return;
    const moved = old !== undefined && workspaceOf(old) !== workspaceOf(settings);
    const outputMoved = old !== undefined && (old.outputDirectory || null) !== (settings.outputDirectory || null);
    this.store.set({
      settings,
      ...(!old && lastScreen(settings)),
      // Files and accounts that are open may lie elsewhere now.
      ...((moved || outputMoved) && { dialogs: [], visits: { ...visits, connections: undefined } }),
      ...(moved && { ...emptyWorkspace, chats: this.#newChats() }),
    });
    if (moved) {
      this.#endHandoffs();
      this.#endHandoffs = continueHandoffs(this.store, this.directory, this.store.state.chats);
      void this.directory.refresh(0);
    }
    if (moved || !old) {
      this.store.state.chats.keepDrafts(workspaceOf(settings));
      this.#desktop.subscribe();
    }
  }

  #onAgentState({ workspaceDirectory, agentId, kind, sessionId }: AgentStateEvent): void {
    const { settings, chats, selected } = this.store.state;
    if ((workspaceDirectory || null) !== workspaceOf(settings)) return;
    if (kind === 'session' && sessionId) chats.externalSession(agentId, sessionId);
    if (kind === 'deleted' && selected === agentId) this.store.set({ selected: undefined });
    this.directory.renew([agentId]).catch(() => {}); // seen at once; the read of all tells what is wrong
    void this.directory.refresh();
  }

  #onExecution({ type }: ExecutionEvent): void {
    if (type === 'completed' || type === 'failed' || type === 'cancelled') void this.directory.refresh();
  }

  /** Once for each page: whether a newcomer is led to a model before anything else. */
  #decideSetup(): void {
    const { state } = this.store;
    const isAskKnown = !state.directoryLoading || rowOf(state, ask.id) !== undefined;
    if (state.modelSetup === undefined && state.provider && isAskKnown) {
      this.store.set({ modelSetup: !isAskReady(state) });
    }
  }

  #newChats(): ChatStore {
    return this.around.createChats(this.api, (target) => readinessOf(this.store.state.provider, target));
  }
}

/** Until the agents are known, the assistant is taken to need the best model. */
export const isAskReady = (state: Readonly<RootState>): boolean =>
  readinessOf(state.provider, rowOf(state, ask.id) ?? { tier: 'high' }).ready;

const unreachable = 'Cannot connect to the desktop application. Please reopen the application.';
const cannotRefresh = 'Cannot refresh application state. Retry when the connection is available.';
