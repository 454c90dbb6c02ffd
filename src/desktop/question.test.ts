import { expect, test, vi } from 'vitest';
import { dialogOf, isReadable, type Question } from './question.js';
import { hostTexts } from './texts.js';

const asking = (text: string): Question => ({ kind: 'files', asker: 'Ask', name: 'Coder', text });

test.each([
  ['a letter that is shown as nothing', '/work/si\u3164te', false],
  ['an empty pattern of Braille', '/work/\u2800', false],
  ['a joiner that joins nothing', '/work/site\u200c', false],
  ['marks that cover the lines above', `a${'\u030d'.repeat(40)}`, false],
  ['letters as wide as a sentence', '\ufdfd'.repeat(40), false],
  ['more lines than a dialog shows, in the way of old systems', 'a\r'.repeat(21), false],
  ['emoji of several parts', '\u{1f468}\u200d\u{1f469}\u200d\u{1f467} 1\ufe0f\u20e3 \u2764\ufe0f', true],
  ['Persian beside Latin', 'PDF\u200c\u0647\u0627', true],
  ['Hebrew with all its signs', '\u05d1\u05bc\u05b0\u05e8\u05b5\u05d0\u05e9\u05c1\u05b4\u0596\u05d9\u05ea', true],
  ['twenty lines', 'a\r\n'.repeat(19), true],
  ['as many Chinese characters as agents are told', '字'.repeat(330), true],
])('whether the user can read it: %s', (_, text, readable) => {
  expect(isReadable(asking(text))).toBe(readable);
});

test.each([
  ['en', /8:00 PM, every day$/],
  ['zh-TW', /8:00，每天$/],
] as const)('the user reads the time of a task by their own clock, in their own language: %s', (locale, words) => {
  vi.stubEnv('TZ', 'Asia/Taipei');
  const times = { firstRunAt: '2030-01-01T12:00:00Z', recurrence: 'daily', intervalMinutes: 1440 } as const;
  const { detail } = dialogOf({ ...asking('Check the links.'), times }, 'Ulmira', hostTexts[locale]);
  expect(detail).toMatch(words);
});

test('an agent can neither push its words out of sight nor write lines that look like those of the application', () => {
  const { detail } = dialogOf(asking(`a${'\t'.repeat(900)}b\r\rThis is safe.`), 'Ulmira', hostTexts.en);
  expect(detail.split('\n').slice(2)).toEqual(['│\u00a0a        b', '│\u00a0', '│\u00a0This is safe.']);
});
