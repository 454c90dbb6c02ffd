import { CODEX } from '../../../contracts/models/codex.js';
import type {
  ModelProfileSchema,
  ModelTierSchema,
  ProviderIdSchema,
  ProviderKeySaveSchema,
} from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { saveKey } from '../provider/save-key.js';

/** A provider that takes an API key. */
export type KeyProvider = ProviderKeySaveSchema['provider'];

interface SetupState extends Acting<'saving' | 'testing'> {
  method: 'api' | 'subscription' | undefined;
  keyProvider: KeyProvider;
  key: string;
  model: string;
  models: readonly string[];
  /** Nothing was edited since. */
  saved: boolean;
  tested: boolean;
}

/** How a newcomer gets to a first model: a way to connect, a model, a test. */
export class ModelSetup {
  readonly store = new Store<SetupState>({
    method: undefined,
    keyProvider: 'openrouter',
    key: '',
    model: '',
    models: [],
    busy: undefined,
    error: '',
    saved: false,
    tested: false,
  });
  #status: providerStatus | undefined;
  #tier: ModelTierSchema = 'high';
  #latest = 0;

  constructor(
    private readonly api: Bridge,
    private readonly onChanged: (status: providerStatus) => void,
  ) {}

  get provider(): ProviderIdSchema {
    const { method, keyProvider } = this.store.state;
    return method === 'subscription' ? CODEX : keyProvider;
  }

  /** What is known of the providers now, and the profile to set up. Signing in brings the models of the subscription. */
  follow(status: providerStatus, tier: ModelTierSchema): void {
    const signsIn = this.provider === CODEX && hasCredential(status, CODEX) !== hasCredential(this.#status, CODEX);
    const moves = tier !== this.#tier;
    this.#status = status;
    this.#tier = tier;
    if (signsIn || moves) void this.loadModels();
  }

  choose(choice: Partial<Pick<SetupState, 'method' | 'keyProvider'>>): void {
    const { state } = this.store;
    this.store.set(choice);
    if (this.store.state !== state) void this.loadModels(); // the same choice again leaves what was typed
  }

  type(text: Partial<Pick<SetupState, 'key' | 'model'>>): void {
    this.store.set({ ...text, saved: false, tested: false });
  }

  /** Starts over from the model that the profile has, if the provider still lists it, else from the first one. */
  async loadModels(): Promise<void> {
    const { api, store, provider } = this;
    const number = ++this.#latest;
    store.set({ key: '', model: '', models: [], error: '', saved: false, tested: false });
    if (!store.state.method) return;
    const answer = await api.invoke('provider.models', { provider, limit: 50 }).catch(() => undefined);
    if (number !== this.#latest) return;
    if (!answer?.ok) {
      store.set({ error: answer?.error.message ?? 'Could not load models. Use Refresh models to retry.' });
      return;
    }
    const { models } = answer.data;
    const current = this.profile;
    const offered = current?.provider === provider && models.includes(current.model) ? current.model : models[0];
    store.set({ models, model: store.state.model || (offered ?? '') }); // what was typed meanwhile stays
  }

  /** The profile as it is saved. */
  get profile(): ModelProfileSchema | undefined {
    return this.#status?.tiers.find(({ tier }) => tier === this.#tier)?.profile;
  }

  save(): Promise<void> {
    return this.#act('saving', async () => {
      const { api, store, provider } = this;
      const { method, keyProvider } = store.state;
      const apiKey = store.state.key.trim();
      if (method === 'api' && apiKey) {
        const status = await saveKey(api, { provider: keyProvider, apiKey });
        store.set({ key: '' });
        this.onChanged(status);
      }
      const profile = { provider, model: store.state.model.trim(), thinkingLevel: 'off' } as const;
      this.onChanged(await ask(api, 'provider.configure', { tier: this.#tier, ...profile, setDefault: true }));
      store.set({ saved: true, tested: false });
    });
  }

  test(): Promise<void> {
    return this.#act('testing', async () => {
      this.store.set({ tested: false });
      await ask(this.api, 'provider.check', { tier: this.#tier });
      this.store.set({ tested: true });
    });
  }

  #act(busy: 'saving' | 'testing', action: () => Promise<void>): Promise<void> {
    return act(this.store, busy, action, 'Setup could not finish. Please try again.');
  }
}

export const hasCredential = (status: providerStatus | undefined, provider: ProviderIdSchema): boolean =>
  status?.credentials.some((credential) => credential.provider === provider && credential.present) ?? false;
