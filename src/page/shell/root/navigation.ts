import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { ask, type ChatTarget } from '../../shared/chat-target.js';
import { orderRecent, rememberRecent } from '../../shared/recent.js';
import type { ResourcesSection } from '../../shared/setup-navigation.js';
import type { Store } from '../../shared/store.js';
import type { DirectoryReader } from './directory-reader.js';
import type { ProviderReader } from './provider-reader.js';
import { type RootState, recencyKey, type TabId } from './state.js';

/** Every way from one screen to another. */
export class Navigation {
  constructor(
    private readonly store: Store<RootState>,
    private readonly directory: DirectoryReader,
    private readonly provider: ProviderReader,
  ) {}

  /** The user is at work with this agent, which moves it to the front wherever recent ones are offered. */
  interactWith(id: string): void {
    const key = recencyKey(this.store.state);
    const { recent } = this.store.state;
    if (recent.key === key && recent.id === id) return;
    rememberRecent(key, id);
    this.store.set({ recent: { key, id } });
  }

  interactWithSelected(): void {
    const { selected } = this.store.state;
    if (selected) this.interactWith(selected.id);
  }

  openConversation(target: ChatTarget): void {
    this.interactWith(target.id);
    this.store.set(target.id === ask.id ? { tab: 'chat', selected: undefined } : { tab: 'agents', selected: target });
  }

  closeConversation(): void {
    this.store.set({ selected: undefined });
    void this.directory.look();
  }

  showOutput(outputAgent: AgentDirectoryRow): void {
    const outputNavigation = this.store.state.outputNavigation + 1;
    this.store.set({ outputAgent, outputNavigation, tab: 'output' });
  }

  openResources(resourcesSection: ResourcesSection): void {
    this.store.set({ resourcesSection, tab: 'connections' });
  }

  openAccount(connectionId: string): void {
    this.store.set({ accountFocus: { connectionId, nonce: Date.now() } });
    this.openResources('connections');
  }

  preview(path: string, sha?: string): void {
    this.store.set({ preview: { path, ...(sha && { sha }) } });
  }

  analyse(agentId: string, name: string, executionId?: string): void {
    this.store.set({ analysis: { agentId, name, ...(executionId && { executionId }) } });
  }

  /** The user's own choice, which starts the screen from its beginning. */
  chooseTab(tab: TabId): void {
    this.store.set({ tab, ...(tab === 'output' && { outputAgent: undefined }) });
    if (tab === 'chat') this.interactWith(ask.id);
    if (tab === 'agents') {
      this.interactWithSelected();
      void this.directory.look();
    }
    if (tab === 'configuration') void this.provider.look();
  }
}

/** The favourite that the bar offers: the one in use, else the one used last. */
export function shortcutAgent(state: Readonly<RootState>): AgentDirectoryRow | undefined {
  const { recent } = state;
  const key = recencyKey(state);
  const favorites = state.agents.filter(({ favorite, archived }) => favorite && !archived);
  const current = recent.key === key && favorites.find(({ id }) => id === recent.id);
  return (
    current ||
    orderRecent(
      favorites.map((row) => ({ id: row.id, title: row.name, row })),
      key,
    )[0]?.row
  );
}
