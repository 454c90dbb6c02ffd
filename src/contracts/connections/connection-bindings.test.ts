/*
 * Checks what a binding list refuses, then how two lists are merged and compared. Small builders
 * make the lists, so that a case shows only account numbers and capabilities.
 */
import { expect, test } from 'vitest';
import {
  ConnectionBindingsSchema,
  hasConnectionCapability,
  includesConnectionSources,
  mergeConnectionSources,
  sameBindings,
} from './connection-bindings.js';

/**
 * Pads the number to the twelve digits of the last group: 7 ends in 000000000007. The 4 and the 8
 * stand where a UUID keeps its version and variant, so the ids pass as real ones.
 */
const account = (n: number) => `00000000-0000-4000-8000-${`${n}`.padStart(12, '0')}`;
const bind = (n: number, ...capabilities: string[]) => ({ connectionId: account(n), capabilities });
/**
 * The end is exclusive: many(0, 101) makes 101 bindings, for accounts 0 to 100.
 */
const many = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => bind(from + i, 'mail.read'));

test.each<[string, unknown[], string]>([
  ['an account twice', [bind(1, 'a'), bind(1, 'b')], 'Duplicate connection'],
  ['a capability twice', [bind(1, 'a', 'a')], 'Duplicate capability'],
  ['an account without capabilities', [bind(1)], 'capabilities'],
  ['a capability with a blank', [bind(1, 'mail read')], 'Invalid capability'],
  ['101 accounts', many(0, 101), '100'],
  [
    'the id that names nothing',
    [{ connectionId: '00000000-0000-0000-0000-000000000000', capabilities: ['a'] }],
    'UUID',
  ],
])('refuses %s', (_, bindings, reason) => {
  // A string given to toThrow need only occur in the message, so a field name or the limit is
  // enough as a reason.
  expect(() => ConnectionBindingsSchema.parse(bindings)).toThrow(reason);
});

test('accepts ids of either letter case but tells them apart', () => {
  const id = 'abcdefab-cdef-8abc-Babc-abcdefabcdef';
  const bindings = [id, id.toUpperCase()].map((connectionId) => ({ connectionId, capabilities: ['a'] }));
  expect(ConnectionBindingsSchema.parse(bindings)).toHaveLength(2);
  expect(hasConnectionCapability(bindings.slice(0, 1), id.toUpperCase(), 'a')).toBe(false);
});

test('a merged list is the same whichever came first, and leaves both as they were', () => {
  const left = [bind(2, 'gmail.read'), bind(1, 'mail.send')];
  const right = [bind(1, 'mail.send', 'mail.read')];
  const merged = [bind(1, 'mail.read', 'mail.send'), bind(2, 'gmail.read')];
  expect(mergeConnectionSources(left, right)).toEqual(merged);
  expect(mergeConnectionSources(right, left)).toEqual(merged);
  expect(left).toEqual([bind(2, 'gmail.read'), bind(1, 'mail.send')]);
  expect(mergeConnectionSources([], [])).toEqual([]);
  // The lists share accounts 50 to 59, so 60 and 51 bindings merge into 101, one above the limit,
  // though each list alone would pass.
  expect(() => mergeConnectionSources(many(0, 60), many(50, 101))).toThrow('100');
});

test('compares what is granted, not how it is listed', () => {
  const bindings = [bind(1, 'a', 'b'), bind(2, 'c')];
  expect(sameBindings(bindings, [bind(2, 'c'), bind(1, 'b', 'a')])).toBe(true);
  expect(sameBindings(bindings, [bind(1, 'a', 'b')])).toBe(false);
  expect(includesConnectionSources(bindings, [bind(1, 'b')])).toBe(true);
  // Capability c is granted, but on account 2: a grant counts for its own account only.
  expect(includesConnectionSources(bindings, [bind(1, 'b', 'c')])).toBe(false);
  expect(includesConnectionSources(undefined, [])).toBe(true);
  expect(includesConnectionSources(undefined, [bind(1, 'a')])).toBe(false);
});
