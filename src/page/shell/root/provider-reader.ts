import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import type { Store } from '../../shared/store.js';
import type { RootState } from './state.js';

/** Keeps the status of the model providers, from which the page tells whether an agent can answer. */
export class ProviderReader {
  #latest = 0;

  constructor(
    private readonly api: Bridge,
    private readonly store: Store<RootState>,
    private readonly onChanged: (first: boolean) => void,
  ) {}

  /** Of several requests under way only the latest counts, whatever the order of the answers. */
  async refresh(): Promise<void> {
    const number = ++this.#latest;
    const answer = await this.api.invoke('provider.status', {}).catch(() => undefined);
    if (number !== this.#latest) return;
    if (answer?.ok) this.replace(answer.data);
    const failure = answer ? '' : 'Cannot check model setup. Please retry.';
    this.store.set({ providerError: answer?.ok === false ? answer.error.message : failure });
  }

  /** A status that somebody else was given, by an action or a check of their own. */
  replace(provider: providerStatus): void {
    const { provider: old } = this.store.state;
    if (JSON.stringify(provider) === JSON.stringify(old)) return;
    this.store.set({ provider });
    this.onChanged(old === undefined);
  }

  /** For a view that wants it fresh, and does without when that fails. */
  async look(): Promise<void> {
    const answer = await this.api.invoke('provider.status', {}).catch(() => undefined);
    if (answer?.ok) this.replace(answer.data);
  }

  /** Voids the requests under way. */
  close(): void {
    this.#latest++;
  }
}
