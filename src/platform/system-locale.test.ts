import { expect, test, vi } from 'vitest';
import { ensureUtf8, systemLocale } from './system-locale.js';

test.runIf(process.platform === 'linux').each([
  [{ LANG: 'de_AT.UTF-8' }, 'de-AT'],
  [{ LANG: 'en_US.UTF-8', LC_MESSAGES: 'zh_TW' }, 'zh-TW'],
  [{ LANG: 'en_US.UTF-8', LC_ALL: 'sr_RS@latin' }, 'sr-RS'],
  [{ LANG: 'eo' }, 'eo'],
  [{ LANG: 'C.UTF-8' }, 'en-US'],
  [{ LANG: '../x' }, 'en-US'],
  [{}, 'en-US'],
])('%j is the language %s', (variables, locale) => {
  for (const name of ['LC_ALL', 'LC_MESSAGES', 'LANG']) vi.stubEnv(name, Reflect.get(variables, name) ?? '');
  expect(systemLocale()).toBe(locale);
});

test.each([
  [undefined, 'linux', 'C.UTF-8'],
  ['C', 'linux', 'C.UTF-8'],
  ['', 'darwin', 'en_US.UTF-8'],
  ['de_AT.UTF-8', 'linux', 'de_AT.UTF-8'],
  [undefined, 'win32', undefined],
] as const)('programs that are started where LANG is %j on %s have %j', (LANG, platform, expected) => {
  const env = { LANG };
  ensureUtf8(env, platform);
  expect(env.LANG).toBe(expected);
});
