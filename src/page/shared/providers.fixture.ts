import type { CodexAuthStatusSchema } from '../../contracts/models/codex-auth.js';
import { supportedProviders } from '../../contracts/models/provider.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { type FakeHost, providerStatusOf, refusal } from './bridge.fixture.js';

/**
 * The model providers of a host in memory, none of them connected yet:
 *
 *     const host = new FakeHost();
 *     const providers = new FakeProviders(host);
 *     providers.rejected = true;
 */
export class FakeProviders {
  readonly models: Record<string, readonly string[]> = {
    openrouter: ['anthropic/claude-haiku-4.5', 'google/gemini-2.5-flash', 'openai/gpt-5', 'openai/gpt-5-mini'],
    anthropic: ['claude-haiku-4-5', 'claude-opus-4-6'],
    'openai-codex': ['gpt-5.4', 'gpt-5.5'],
  };
  readonly keys = new Map<string, string>();
  /** Whether the provider refuses every key. */
  rejected = false;
  auth: CodexAuthStatusSchema = {
    provider: 'openai-codex',
    signedIn: false,
    state: 'idle',
    loginId: null,
    url: null,
    userCode: null,
    promptId: null,
    message: 'Sign in to use your Codex subscription.',
  };

  constructor(private readonly host: FakeHost) {
    const { answers } = host;
    answers['provider.status'] = () => this.status();
    answers['provider.models'] = ({ provider = 'openrouter', query = '', limit = 20 }) => {
      const found = (this.models[provider] ?? []).filter((id) => id.includes(query.toLowerCase()));
      return { provider, models: found.slice(0, limit), nextCursor: null, complete: true, total: found.length };
    };
    answers['provider.key.save'] = ({ provider, apiKey }) => {
      this.keys.set(provider, apiKey);
      return this.status();
    };
    answers['provider.configure'] = ({ tier = host.settings.defaultTier, setDefault, ...fields }) => {
      const modelProfiles = { ...host.settings.modelProfiles };
      Object.assign(modelProfiles, { [tier]: { ...modelProfiles[tier], ...fields } });
      this.#save({ modelProfiles, ...(setDefault && { defaultTier: tier }) });
      return this.status();
    };
    answers['provider.check'] = ({ tier = host.settings.defaultTier, provider, model }) => {
      if (this.rejected) return refusal('PROVIDER_CREDENTIAL_REJECTED', 'provider.check');
      const profile = host.settings.modelProfiles[tier];
      const used = { provider: provider ?? profile.provider, model: model ?? profile.model };
      return { tier, ...used, thinkingLevel: 'off', outcome: 'succeeded', latencyMs: 1_240, reply: 'OK' };
    };
    answers['provider.auth.status'] = () => this.auth;
    answers['provider.models.refresh'] = () => ({ refreshed: true, message: 'Catalog refreshed.' });
  }

  /** What the host says of the providers now. */
  status() {
    const { settings } = this.host;
    const status = providerStatusOf(settings, false);
    const credentials = supportedProviders.map(({ provider, name, reference }) => ({
      provider,
      name,
      source: provider === 'openai-codex' ? ('oauth' as const) : ('environment' as const),
      reference,
      present: provider === 'openai-codex' ? this.auth.signedIn : this.keys.has(provider),
    }));
    const tiers = status.tiers.map((entry) => {
      const credentialPresent = credentials.some((each) => each.present && each.provider === entry.profile.provider);
      const modelKnown = this.models[entry.profile.provider]?.includes(entry.profile.model) ?? false;
      return { ...entry, credentialPresent, modelKnown, ready: credentialPresent && modelKnown };
    });
    const ready = tiers.some((entry) => entry.isDefault && entry.ready);
    const keyStorage = { path: '/home/ada/.ulmira/provider-keys.enc', error: null };
    return { ...status, credentials, tiers, ready, keyStorage };
  }

  #save(change: Partial<SettingsSchema>): void {
    this.host.settings = { ...this.host.settings, ...change };
    this.host.send('onSettingsChanged', this.host.settings);
  }
}
