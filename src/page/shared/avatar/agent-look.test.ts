import { expect, test } from 'vitest';
import { agentTone, initialOf } from './agent-look.js';

test('an agent keeps its colour, whatever characters its id has', () => {
  expect(['a', 'abc', '🚀'].map(agentTone)).toEqual(['orange', 'green', 'green']);
});

test.each([
  [' ßen', 'SS'],
  ['🚀 launch', '🚀'],
  ['\u200b\ufeff\u3164 Uplinks', 'U'],
  ['  ', '?'],
])('the initial of %j is %s', (name, initial) => {
  expect(initialOf(name)).toBe(initial);
});
