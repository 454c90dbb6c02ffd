import { afterEach, expect, test, vi } from 'vitest';
import { resolveUiLocale, setUiLanguage } from './locale.js';
import { t, type Values } from './translate.js';

const documentElement = { lang: 'en' };
vi.stubGlobal('document', { documentElement });
afterEach(() => setUiLanguage('en'));

test.each([
  [['zh-TW'], 'zh-TW'],
  [['zh'], 'zh-TW'],
  [['ZH-hk'], 'zh-TW'],
  [['zh-CN'], 'zh-TW'],
  [['zhx'], 'en'],
  [['en-US', 'zh-TW'], 'en'],
  [[], 'en'],
])('a computer that prefers %j gets %s', (languages, locale) => {
  expect(resolveUiLocale('system', languages)).toBe(locale);
  expect(resolveUiLocale('en', languages)).toBe('en');
});

test.each<[string, Values | undefined, 'en' | 'zh-TW', string]>([
  ['Unlock {brand}', { brand: 'X' }, 'en', 'Unlock X'],
  ['Unlock {brand}', { brand: 'X' }, 'zh-TW', '解鎖 X'],
  ['Unlock {brand}', undefined, 'zh-TW', '解鎖 {brand}'],
  ['unlock {brand}', { brand: 'X' }, 'zh-TW', 'unlock X'], // no entry: the case counts
  ['{n}, {on}, {empty}, {no}', { n: 0, on: false, empty: '', no: null }, 'en', '0, false, , {no}'],
  ['{a} {b}', { a: '{b}', b: '$&' }, 'en', '{b} $&'], // values are not read again
  ['{} {a b} {naïve} {{a}} {constructor}', { a: 1 }, 'en', '{} {a b} {naïve} {1} {constructor}'],
])('%j with %j in %s', async (text, values, locale, shown) => {
  await setUiLanguage(locale);
  expect(t(text, values)).toBe(shown);
  expect(documentElement.lang).toBe(locale);
});

test('the language that was asked for last is spoken, whichever is there first', async () => {
  await Promise.all([setUiLanguage('zh-TW'), setUiLanguage('en')]);
  expect(t('Unlock {brand}', { brand: 'X' })).toBe('Unlock X');
  await Promise.all([setUiLanguage('en'), setUiLanguage('zh-TW')]);
  expect(t('Unlock {brand}', { brand: 'X' })).toBe('解鎖 X');
});
