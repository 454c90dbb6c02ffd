import { expect, test, vi } from 'vitest';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { FakeProviders } from '../../shared/providers.fixture.js';
import { ModelSetup } from './model-setup.js';

function newcomer() {
  const host = new FakeHost();
  const providers = new FakeProviders(host);
  const setup = new ModelSetup(host.api, (status) => setup.follow(status, 'medium'));
  setup.follow(providers.status(), 'medium');
  const state = () => setup.store.state;
  const loaded = () => vi.waitFor(() => expect(state().models).not.toEqual([]));
  const written = () => host.requests.filter(({ operation }) => /save|configure/.test(operation));
  return { host, providers, setup, state, loaded, written };
}

const configure = (fields: object) => ({
  operation: 'provider.configure',
  input: { tier: 'medium', thinkingLevel: 'off', setDefault: true, ...fields },
});

test('saves the key, then the profile, and an edit undoes what was reached', async () => {
  const { setup, state, loaded, written } = newcomer();
  setup.choose({ method: 'api' });
  await loaded();
  expect(state().model).toBe('anthropic/claude-haiku-4.5'); // of the profile as it is saved
  setup.type({ key: ' sk-1 ' });
  setup.choose({ method: 'api' }); // once more, which empties nothing
  setup.type({ model: ' openai/gpt-5 ' });
  await setup.save();
  expect(written()).toEqual([
    { operation: 'provider.key.save', input: { provider: 'openrouter', apiKey: 'sk-1' } },
    configure({ provider: 'openrouter', model: 'openai/gpt-5' }),
  ]);
  await setup.test();
  expect(state()).toMatchObject({ key: '', saved: true, tested: true, error: '', busy: undefined });
  setup.type({ model: 'openai/gpt-5-mini' });
  expect(state()).toMatchObject({ saved: false, tested: false });
});

test('a stored key is not asked for again when the profile was refused', async () => {
  const { host, setup, state, loaded, written } = newcomer();
  setup.choose({ method: 'api', keyProvider: 'anthropic' });
  await loaded();
  setup.type({ key: 'sk-1' });
  const { 'provider.configure': accept } = host.answers;
  host.answers['provider.configure'] = () => refusal('MODEL_UNAVAILABLE', 'provider.configure');
  await setup.save();
  expect(state()).toMatchObject({ key: '', saved: false, error: expect.stringContaining('not available') });
  if (accept) host.answers['provider.configure'] = accept;
  await setup.save();
  expect(written().slice(2)).toEqual([configure({ provider: 'anthropic', model: 'claude-haiku-4-5' })]);
});

test('a refused key configures nothing and stays to be corrected', async () => {
  const { host, setup, state, loaded, written } = newcomer();
  setup.choose({ method: 'api' });
  await loaded();
  setup.type({ key: 'a b' });
  host.answers['provider.key.save'] = () => refusal('INVALID_REQUEST', 'provider.key.save');
  await setup.save();
  expect(written()).toHaveLength(1);
  expect(state()).toMatchObject({ key: 'a b', saved: false });
});

test('another choice empties the fields, and a late list of models changes nothing', async () => {
  const { host, providers, setup, state, loaded } = newcomer();
  const lists = new Map<string, () => void>();
  const { 'provider.models': list } = host.answers;
  host.answers['provider.models'] = async (input) => {
    await new Promise<void>((resolve) => lists.set(input.provider ?? '', resolve));
    return list ? list(input) : refusal('MODEL_CATALOG_UNAVAILABLE', 'provider.models');
  };
  setup.choose({ method: 'api' });
  setup.type({ key: 'sk-1' });
  setup.choose({ keyProvider: 'anthropic' });
  expect(state().key).toBe('');
  lists.get('anthropic')?.();
  await loaded();
  lists.get('openrouter')?.();
  await vi.waitFor(() => expect(host.count('provider.models')).toBe(2));
  expect(state().models).toEqual(providers.models.anthropic);
});

test('signing in brings the models of the subscription', async () => {
  const { host, providers, setup, state, loaded } = newcomer();
  host.answers['provider.models'] = () => refusal('MODEL_CATALOG_UNAVAILABLE', 'provider.models');
  setup.choose({ method: 'subscription' });
  await vi.waitFor(() => expect(state().error).toContain('catalog could not be read'));
  new FakeProviders(host);
  providers.auth = { ...providers.auth, signedIn: true };
  setup.follow(providers.status(), 'medium');
  await loaded();
  expect(state()).toMatchObject({ model: 'gpt-5.4', error: '' });
});
