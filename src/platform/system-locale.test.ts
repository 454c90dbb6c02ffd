import { expect, test, vi } from 'vitest';
import { systemLocale } from './system-locale.js';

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
