import { expect, test } from 'vitest';
import { SettingsManager, type SettingsScope } from './settings.js';

function storage(texts: Partial<Record<SettingsScope, string>>) {
  return {
    texts,
    withLock: (scope: SettingsScope, change: (text: string | undefined) => string | undefined) => {
      texts[scope] = change(texts[scope]) ?? texts[scope];
    },
  };
}

test('a trusted project stands over the global settings, and lists are joined', async () => {
  const texts = { global: '{"cacheWarming":"idle","skills":["a"]}', project: '{"cacheWarming":"off","skills":["b"]}' };
  const trusted = await SettingsManager.fromStorage(storage(texts), { projectTrusted: true });
  expect(trusted.get()).toMatchObject({ cacheWarming: 'off', skills: ['a', 'b'] });
  const untrusted = await SettingsManager.fromStorage(storage(texts), { projectTrusted: false });
  expect(untrusted.get()).toMatchObject({ cacheWarming: 'idle', skills: ['a'] });
});

test('what cannot be read is told once, and the rest holds', async () => {
  const texts = { global: '{"cacheWarming":"always","retries":0}', project: '{"skills":' };
  const settings = await SettingsManager.fromStorage(storage(texts), { projectTrusted: true });
  expect(settings.get()).toMatchObject({ retries: 0, skills: [] });
  expect(settings.drainErrors().map(String)).toEqual([
    expect.stringContaining('global settings hold no valid value for "cacheWarming"'),
    expect.stringContaining('project settings could not be read'),
  ]);
  expect(settings.drainErrors()).toEqual([]);
  // A damaged text is never written over.
  await expect(settings.update('project', { retries: 1 })).rejects.toThrow();
  expect(texts.project).toBe('{"skills":');
});

test('an update keeps the fields of other versions', async () => {
  const store = storage({ global: '{"later":true,"retries":1}' });
  const settings = await SettingsManager.fromStorage(store, { projectTrusted: true });
  await settings.update('global', { retries: 2 });
  expect(JSON.parse(store.texts.global ?? '')).toEqual({ later: true, retries: 2 });
  expect(settings.get().retries).toBe(2);
});
