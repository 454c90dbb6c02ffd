import { expect, test } from 'vitest';
import { APPLICATION_NAME } from '../application.js';
import { defaultSettings, migrateSettings, SettingsPatchSchema, SettingsSchema } from './settings.js';

const load = (file: string) => SettingsSchema.safeParse(migrateSettings(JSON.parse(file)));
const own = { provider: 'anthropic', model: 'claude-sonnet-5', thinkingLevel: 'high' };
const other = { provider: 'openai-codex', model: 'gpt-6', thinkingLevel: 'low' };
const allThree = (profile: object) => ({ high: profile, medium: profile, low: profile });

test.each([
  ['a name alone', '{"workspaceName":"Lab"}', {}],
  ['another brand', '{"workspaceName":"Lab","brandName":"Someone else"}', {}],
  [
    'switches from before there were four',
    '{"workspaceName":"Lab","kivo":{"avatars":true,"routing":false}}',
    { kivo: { promptCategories: false, avatars: true, ontology: false, routing: false } },
  ],
  [
    'a switch of its own beside an old routing switch',
    '{"workspaceName":"Lab","kivo":{"avatars":true,"ontology":true,"routing":false}}',
    { kivo: { promptCategories: false, avatars: true, ontology: true, routing: false } },
  ],
  [
    'one profile from before there were tiers',
    JSON.stringify({ workspaceName: 'Lab', modelProfile: own }),
    { modelProfiles: allThree(own) },
  ],
  [
    'a forgotten single profile beside three',
    JSON.stringify({ workspaceName: 'Lab', modelProfile: own, modelProfiles: allThree(other) }),
    { modelProfiles: allThree(other) },
  ],
  [
    'records that lack fields',
    JSON.stringify({
      workspaceName: 'Lab',
      desktop: { keepRunning: false },
      cache: { retention: 'none' },
      kivo: { avatars: false },
      modelProfiles: { low: own, high: { thinkingLevel: 'high' } },
    }),
    {
      desktop: { ...defaultSettings.desktop, keepRunning: false },
      cache: { ...defaultSettings.cache, retention: 'none' },
      kivo: { ...defaultSettings.kivo, avatars: false },
      modelProfiles: {
        ...defaultSettings.modelProfiles,
        low: own,
        high: { ...defaultSettings.modelProfiles.high, thinkingLevel: 'high' },
      },
    },
  ],
])('an older settings file loads: %s', (_, file, expected) => {
  expect(load(file).data).toEqual({ ...defaultSettings, workspaceName: 'Lab', ...expected });
});

test.each([
  ['a switch that is none', '{"workspaceName":"Lab","kivo":{"avatars":null}}'],
  ['an unknown field', '{"workspaceName":"Lab","theme":"dark"}'],
  ['a limit past the longest timer', '{"workspaceName":"Lab","executionTimeoutSeconds":2147484}'],
  ['not an object', '["Lab"]'],
  ['null', 'null'],
])('a damaged settings file is refused, not repaired: %s', (_, file) => {
  expect(load(file).success).toBe(false);
});

test('a settings record is saved in one order, however it was written', () => {
  const file =
    '{"kivo":{"routing":true,"avatars":true},"workspaceName":"Lab","outputDirectory":null,"uiLanguage":"en"}';
  const { data } = load(file);
  expect(Object.keys(data ?? {}).join(' ')).toBe(
    'uiLanguage desktop brandName workspaceName outputDirectory modelProfiles defaultTier executionTimeoutSeconds outputDiagnostics cache kivo',
  );
  expect(Object.keys(data?.kivo ?? {})).toEqual(['promptCategories', 'avatars', 'ontology', 'routing']);
  expect(data?.brandName).toBe(APPLICATION_NAME);
});

test.each([
  { desktop: { autoHideMinutes: 1_440 } },
  { kivo: { avatars: true, routing: true, ontology: false } },
  { workspaceDirectory: null, outputDirectory: '' },
  { executionTimeoutSeconds: 2_147_483 },
  { executionTimeoutSeconds: null },
])('a patch changes only what it names: %j', (patch) => {
  expect(SettingsPatchSchema.parse(patch)).toEqual(patch);
});

test.each([
  [{}, 'Provide at least one setting.'],
  [{ brandName: 'Mine' }, 'brandName'],
  [{ kivo: { ontology: false } }, 'avatars'],
  [{ cache: { retention: 'long' } }, 'warming'],
  [{ modelProfiles: { high: own } }, 'medium'],
  [{ desktop: { autoHideMinutes: 1_441 } }, 'autoHideMinutes'],
  [{ executionTimeoutSeconds: 0 }, 'executionTimeoutSeconds'],
  [{ executionTimeoutSeconds: 1.5 }, 'executionTimeoutSeconds'],
  [{ workspaceName: '   ' }, 'workspaceName'],
])('a patch is refused: %j', (patch, reason) => {
  expect(SettingsPatchSchema.safeParse(patch).error?.message).toContain(reason);
});

test('two settings records share no nested record', () => {
  const first = SettingsSchema.parse({ workspaceName: 'One' });
  first.modelProfiles.high.model = 'changed';
  const second = SettingsSchema.parse({ workspaceName: 'Two' });
  expect([first.modelProfiles.low.model, second.modelProfiles.high.model]).not.toContain('changed');
});
