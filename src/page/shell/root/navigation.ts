import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { ask } from '../../shared/chat-target.js';
import type { Places } from '../../shared/places.js';
import { orderRecent, rememberRecent } from '../../shared/recent.js';
import type { Store } from '../../shared/store.js';
import { recencyKey, targetOf } from '../../shared/workspace.js';
import type { Registry } from '../registry.js';
import type { DirectoryReader } from './directory-reader.js';
import type { ProviderReader } from './provider-reader.js';
import type { OpenDialog, RootState } from './state.js';

/** Every way from one screen to another. */
export class Navigation {
  /** Of all that was ever opened. */
  #count = 0;

  constructor(
    private readonly store: Store<RootState>,
    private readonly directory: DirectoryReader,
    private readonly provider: ProviderReader,
    private readonly registry: Pick<Registry, 'tabs' | 'dialogs'>,
  ) {}

  /** The user is at work with this agent, which moves it to the front wherever recent ones are offered. */
  interactWith(id: string): void {
    const key = recencyKey(this.store.state);
    const { recent } = this.store.state;
    if (recent.key === key && recent.id === id) return;
    rememberRecent(key, id);
    this.store.set({ recent: { key, id } });
  }

  /** `interactWith` for the agent whose conversation a tab shows. */
  interactIn(tab: string): void {
    const id = tab === 'agents' ? this.store.state.selected : tab === 'chat' && ask.id;
    if (id) this.interactWith(id);
  }

  showConversation(agentId: string): void {
    this.interactWith(agentId);
    this.store.set(agentId === ask.id ? { tab: 'chat', selected: undefined } : { tab: 'agents', selected: agentId });
    if (!targetOf(this.store.state, agentId)) void this.directory.refresh(); // which finds it, or leaves the screen
  }

  closeConversation(): void {
    this.store.set({ selected: undefined });
    void this.directory.look();
  }

  canOpen(place: keyof Places): boolean {
    return this.#isDialog(place) || this.registry.tabs.some(({ id }) => id === place);
  }

  /** What does not exist stays closed. */
  open<Place extends keyof Places>(place: Place, target: Places[Place]): void {
    if (!this.canOpen(place)) return;
    if (this.#isDialog(place)) {
      this.#openDialog(place, target);
    } else {
      this.store.set({ visits: { ...this.store.state.visits, [place]: { target, number: ++this.#count } } });
      this.#enter(place);
    }
  }

  /** There is one dialog of each kind. Asked for again, it comes to the front, and begins anew if it was not there. */
  #openDialog(id: OpenDialog['id'], target: object): void {
    const { dialogs } = this.store.state;
    const top = dialogs.at(-1);
    const number = top?.id === id ? top.number : ++this.#count;
    this.store.set({ dialogs: [...dialogs.filter((dialog) => dialog.id !== id), { id, target, number }] });
  }

  closeDialog(id: OpenDialog['id']): void {
    this.store.set({ dialogs: this.store.state.dialogs.filter((dialog) => dialog.id !== id) });
  }

  /** The user's own choice, which starts the screen from its beginning. */
  chooseTab(tab: string): void {
    this.store.set({ visits: { ...this.store.state.visits, [tab]: undefined } });
    this.#enter(tab);
  }

  #enter(tab: string): void {
    this.store.set({ tab });
    this.interactIn(tab);
    if (tab === 'agents') void this.directory.look();
    if (tab === 'configuration') void this.provider.look();
  }

  #isDialog(place: string): place is OpenDialog['id'] {
    return Object.hasOwn(this.registry.dialogs, place);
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
