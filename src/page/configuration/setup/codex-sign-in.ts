import type { Envelope } from '../../../contracts/failure.js';
import type { CodexAuthStatusSchema } from '../../../contracts/models/codex-auth.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { ask, type Bridge, HostRefusal, otherwise } from '../../shared/bridge.js';
import { Poller } from '../../shared/poller.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';

interface SignInState extends Acting<'asking'> {
  /** Nothing before the first answer. */
  view: CodexAuthStatusSchema | undefined;
  /** What the browser should have brought back by itself. */
  pasted: string;
}

const LOST = 'Could not confirm sign-in. Check sign-in status before trying again.';

/** An attempt waits for the user's browser. */
export const isPending = (view?: CodexAuthStatusSchema): boolean =>
  view?.state === 'starting' || view?.state === 'waiting';

/** The sign-in to the Codex subscription, which the host carries out. */
export class CodexSignIn {
  readonly store = new Store<SignInState>({ view: undefined, pasted: '', error: '', busy: undefined });

  constructor(
    private readonly api: Bridge,
    private readonly onProvider: (status: providerStatus) => void,
  ) {}

  /** Follows the sign-in until it is ended, quickly while the user is at it. */
  watch(): () => void {
    const { api, store } = this;
    const poller = new Poller(
      () => ask(api, 'provider.auth.status', {}),
      (answer) => answer.status === 'fulfilled' && this.#take(answer.value),
      () => (isPending(store.state.view) ? 1_000 : 5_000),
    );
    let pending = isPending(store.state.view);
    const unsubscribe = store.subscribe(() => {
      if (isPending(store.state.view) === pending) return;
      pending = !pending;
      void poller.refresh(); // and on at the new pace
    });
    const stop = poller.start();
    return () => {
      unsubscribe();
      stop();
    };
  }

  signIn(): Promise<void> {
    const key = crypto.randomUUID();
    return this.#act(() => this.api.invoke('provider.auth.login', { method: 'browser' }, key), true);
  }

  /** Hands over what the user has pasted in place of the browser's answer. */
  async complete(): Promise<void> {
    const { view, pasted: value } = this.store.state;
    if (!view?.loginId || !view.promptId) return; // the attempt has just ended
    const answer = { loginId: view.loginId, promptId: view.promptId, value };
    const key = crypto.randomUUID();
    await this.#act(() => this.api.invoke('provider.auth.submit', answer, key), true);
  }

  async cancel(): Promise<void> {
    const loginId = this.store.state.view?.loginId;
    if (loginId) await this.#act(() => this.api.invoke('provider.auth.cancel', { loginId }));
  }

  signOut(): Promise<void> {
    return this.#act(() => this.api.invoke('provider.auth.logout', {}));
  }

  refreshModels(): Promise<void> {
    const { api, store } = this;
    return act(store, 'asking', async () => {
      const answer = await api.invoke('provider.models.refresh', {}).catch(() => undefined);
      const { view } = store.state;
      if (answer?.ok && view) store.set({ view: { ...view, message: answer.data.message } }); // until the next poll
      if (answer) await this.#tellProvider();
      if (answer?.ok === false) throw new HostRefusal(answer.error);
    });
  }

  /** The host answers a repeated key like the first time, so a request with one can be sent again when it was lost. */
  async #act(send: () => Promise<Envelope<CodexAuthStatusSchema>>, hasKey = false): Promise<void> {
    const request = async () => {
      const answer = await (hasKey ? send().catch(send) : send());
      if (answer.ok) this.#take(answer.data);
      const now = hasKey ? await this.api.invoke('provider.auth.status', {}) : undefined; // the first answer can be old
      if (now?.ok) this.#take(now.data);
      if (!answer.ok) throw new HostRefusal(answer.error);
    };
    await act(this.store, 'asking', () => request().catch(otherwise(LOST)));
    this.store.set({ pasted: '' });
  }

  #take(view: CodexAuthStatusSchema): void {
    const { view: last } = this.store.state;
    if (JSON.stringify(view) === JSON.stringify(last)) return;
    this.store.set({ view });
    if (view.signedIn !== last?.signedIn) void this.#tellProvider();
  }

  /** Who is signed in can use other models. */
  async #tellProvider(): Promise<void> {
    const answer = await this.api.invoke('provider.status', {}).catch(() => undefined);
    if (answer?.ok) this.onProvider(answer.data);
  }
}
