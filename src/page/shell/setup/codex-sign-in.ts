import type { Envelope } from '../../../contracts/failure.js';
import type { CodexAuthStatusSchema } from '../../../contracts/models/codex-auth.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { Store } from '../../shared/store.js';
import { poll } from '../../shared/use-operation.js';

interface SignInState {
  /** Nothing before the first answer. */
  view: CodexAuthStatusSchema | undefined;
  /** What the browser should have brought back by itself. */
  pasted: string;
  error: string;
  busy: boolean;
}

/** An attempt waits for the user's browser. */
export const isPending = (view?: CodexAuthStatusSchema): boolean =>
  view?.state === 'starting' || view?.state === 'waiting';

/** The sign-in to the Codex subscription, which the host carries out. */
export class CodexSignIn {
  readonly store = new Store<SignInState>({ view: undefined, pasted: '', error: '', busy: false });

  constructor(
    private readonly api: Bridge,
    private readonly onProvider: (status: providerStatus) => void,
  ) {}

  /** Follows the sign-in until it is ended, quickly while the user is at it. */
  watch(): () => void {
    let quick: boolean | undefined;
    let end = () => {};
    const follow = () => {
      const pending = isPending(this.store.state.view);
      if (pending === quick) return;
      quick = pending;
      end();
      end = poll(this.api, 'provider.auth.status', {}, pending ? 1_000 : 5_000, (answer) => {
        if (answer?.ok) this.#take(answer.data);
      });
    };
    const unsubscribe = this.store.subscribe(follow);
    follow();
    return () => {
      unsubscribe();
      end();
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

  async refreshModels(): Promise<void> {
    const { api, store } = this;
    store.set({ busy: true, error: '' });
    const answer = await api.invoke('provider.models.refresh', {}).catch(() => undefined);
    const { view } = store.state;
    if (answer?.ok && view) store.set({ view: { ...view, message: answer.data.message } }); // until the next poll
    if (answer?.ok === false) store.set({ error: answer.error.message });
    if (answer) await this.#tellProvider();
    store.set({ busy: false });
  }

  /** The host answers a repeated key like the first time, so a request with one can be sent again when it was lost. */
  async #act(send: () => Promise<Envelope<CodexAuthStatusSchema>>, hasKey = false): Promise<void> {
    const { api, store } = this;
    store.set({ busy: true, error: '' });
    try {
      const answer = await (hasKey ? send().catch(send) : send());
      if (answer.ok) this.#take(answer.data);
      else store.set({ error: answer.error.message });
      if (hasKey) {
        const now = await api.invoke('provider.auth.status', {}); // that first answer can be an old one
        if (now.ok) this.#take(now.data);
      }
    } catch {
      store.set({ error: 'Could not confirm sign-in. Check sign-in status before trying again.' });
    }
    store.set({ busy: false, pasted: '' });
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
