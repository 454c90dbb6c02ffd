import { expect, test } from 'vitest';
import { unportable } from './portable-name.js';

test.each([
  ['nul.txt', 'Use another one.'],
  ['AUX', 'Use another one.'],
  ['com1 .tar.gz', 'Use another one.'],
  ['What is new?.md', 'Leave out "?".'],
  ['notes.', 'Leave out ".".'],
  ['a|b', 'Leave out "|".'],
  ['a\\b.md', 'Leave out "\\\\".'],
])('%s is no name on every system', (name, advice) => {
  const fault = unportable(['reports', name]) ?? '';
  expect([fault.includes(`"${name}"`), fault.endsWith(advice)]).toEqual([true, true]);
});

test.each(['null.txt', 'auxiliary', 'com10', 'a.nul', '.config', 'Ünicode & more (1).md'])('%s is one', (name) => {
  expect(unportable([name])).toBeUndefined();
});
