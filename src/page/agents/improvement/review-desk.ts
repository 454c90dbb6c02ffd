import type { Bridge } from '../../shared/bridge.js';
import { ask } from '../../shared/bridge.js';
import type { ChatStore } from '../../shared/chat-store.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import type { Dialogs } from '../../shared/places.js';
import { recall, remember } from '../../shared/remember.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { rowOf, type Workspace, workspaceOf } from '../../shared/workspace.js';

export type Review = Data<'agents.improvements.evolve'>;
export type Source = 'describe' | 'recent';

interface DeskState extends Acting<'reviewing'> {
  text: string;
  /** Where the review gets its reason from. */
  source: Source;
  /** Advice only. */
  reviewOnly: boolean;
  isFormOpen: boolean;
  /** The latest review of this agent. */
  review: Review | undefined;
  /** The agent has got another version since. */
  hasChanged: boolean;
  /** How many reviews have ended here. */
  count: number;
}

/** The latest review of each workspace. It outlasts the dialog, and ends with the conversations of the workspace. */
const latest = new WeakMap<ChatStore, Review>();

/** What the user asks to be improved, and what came of it. */
export class ReviewDesk extends Store<DeskState> {
  readonly #chats: ChatStore;
  /** Where a request waits that was not sent. */
  readonly #key: string;
  /** The user has begun to work in the form, which must not close under their hands. */
  #isTouched = false;

  constructor(
    private readonly api: Bridge,
    private readonly workspace: Workspace,
    private readonly target: Dialogs['improve'],
  ) {
    const { chats, settings } = workspace.store.state;
    const key = `improvement-request:${workspaceOf(settings) ?? ''}:${target.agentId}`;
    const text = recall<string>(key) ?? '';
    const review = latest.get(chats);
    const own = review?.agentId === target.agentId ? review : undefined;
    super({
      text,
      source: 'describe',
      reviewOnly: false,
      isFormOpen: !own,
      review: own,
      hasChanged: false,
      count: 0,
      busy: undefined,
      error: '',
    });
    this.#chats = chats;
    this.#key = key;
    this.#isTouched = text !== '';
  }

  edit(change: Partial<Pick<DeskState, 'text' | 'source' | 'reviewOnly'>>): void {
    this.#isTouched = true;
    this.set(change);
    remember(this.#key, this.state.text || undefined);
  }

  /** What was entered stays when it fails. */
  submit(): Promise<void> {
    this.set({ hasChanged: false });
    return act(this, 'reviewing', () => this.#review(), t('Could not start. Your request is still here.'));
  }

  async #review(): Promise<void> {
    const { agentId, executionId } = this.target;
    const { text, source, reviewOnly, count } = this.state;
    const { store, directory } = this.workspace;
    if (store.state.chats !== this.#chats) {
      throw new Error(t('Workspace changed. Reopen the Agent in the current workspace.'));
    }
    const request = source === 'describe' ? text.trim() : '';
    const review = await ask(this.api, 'agents.improvements.evolve', {
      agentId,
      expectedRevision: rowOf(store.state, agentId)?.revision,
      executionId,
      ...(request && { request, reason: request.slice(0, 1_200) }),
      autoApply: false,
      reviewOnly,
    });
    latest.set(this.#chats, review);
    remember(this.#key, undefined);
    await directory.renew([agentId]).catch(() => {}); // the page hears of changes anyway
    this.set({ review, count: count + 1, isFormOpen: false });
  }

  /** The form makes room for the history, once. */
  onHistoryLoaded(hasEntries: boolean): void {
    if (this.#isTouched) return;
    this.#isTouched = true;
    if (hasEntries) this.set({ isFormOpen: false });
  }

  /** The review was of another version. */
  onVersionChanged(): void {
    latest.delete(this.#chats);
    this.set({ isFormOpen: false, hasChanged: true, review: undefined });
    void this.workspace.directory.renew([this.target.agentId]).catch(() => {});
  }
}
