import { expect, test } from 'vitest';
import { ModelProfileSchema, ProviderConfigureSchema, ProviderKeySaveSchema, providerName } from './provider.js';
import { CheckSchema } from './provider-status.js';

const profile = { provider: 'openai-codex', model: 'gpt-6', thinkingLevel: 'off' };
const key = { provider: 'openai', apiKey: 'sk-1' };
const profileWith = (model: string) => ModelProfileSchema.safeParse({ ...profile, model });
const keyWith = (change: object) => ProviderKeySaveSchema.safeParse({ ...key, ...change });
const configure = (change: object) => ProviderConfigureSchema.safeParse(change);
const check = (pair: object) => CheckSchema.safeParse(pair);

test.each([
  ['a model id with a blank', profileWith('gpt 6'), 'Use a provider model id, with no spaces.'],
  ['a model id of 121 characters', profileWith('m'.repeat(121)), 'Use 1 to 120 characters.'],
  ['a key with a blank', keyWith({ apiKey: 'sk 1' }), 'Use a key without spaces.'],
  ['a key in quotes', keyWith({ apiKey: "'sk-1'" }), 'Paste the API key without surrounding quotes.'],
  ['a key in double quotes', keyWith({ apiKey: '"sk-1"' }), 'Paste the API key without surrounding quotes.'],
  ['a key for a subscription', keyWith({ provider: 'openai-codex' }), 'provider'],
  ['a tier without a change', configure({ tier: 'high' }), 'Provide at least one model setting.'],
  [
    'a provider to check without a model',
    check({ provider: 'openai' }),
    'Provide both provider and model, or neither.',
  ],
  ['a model to check without a provider', check({ model: 'gpt-6' }), 'Provide both provider and model, or neither.'],
])('refused: %s', (_, { error }, reason) => {
  expect(error?.message).toContain(reason);
});

test.each([
  ['a new default tier', configure({ tier: 'high', setDefault: true })],
  ['a check of the default tier', check({})],
  ['a check of another tier', check({ tier: 'low' })],
  ['a check of a pair', check({ provider: 'openai', model: 'gpt-6' })],
])('accepted: %s', (_, { error }) => {
  expect(error).toBeUndefined();
});

test('keys and model ids are kept without the blanks that came with the paste', () => {
  expect(keyWith({ apiKey: ' sk-1\n' }).data).toEqual(key);
  expect(profileWith(' gpt-6 ').data).toEqual(profile);
});

test('a provider outside the list is called by its id', () => {
  expect([providerName('openai-codex'), providerName('elsewhere')]).toEqual(['Codex subscription', 'elsewhere']);
});
