import { expect, test } from 'vitest';
import { RuntimeSelection, RuntimeState } from './runtime-update.js';

test.each([
  ['bundled', true],
  ['1.4.0', true],
  ['1.4.12', true],
  ['1.10.0', true],
  ['1.3.9', false],
  ['2.0.0', false],
  ['1.04.0', false],
  ['1.4.01', false],
  ['v1.4.0', false],
  ['1.4.0-beta.1', false],
  ['1.4.0\n', false],
  [`1.4.${'1'.repeat(29)}`, false],
])('%j can be selected: %s', (version, valid) => {
  expect(RuntimeSelection.safeParse(version).success).toBe(valid);
});

test('a saved state names the previous selection, even when there is none', () => {
  expect(RuntimeState.safeParse({ next: 'bundled', previous: null }).success).toBe(true);
  expect(RuntimeState.safeParse({ next: '1.4.0' }).success).toBe(false);
});
