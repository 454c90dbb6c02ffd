import { beforeEach, expect, test, vi } from 'vitest';
import { orderRecent, rememberRecent } from './recent.js';

const storage = new Map<string, string>();
beforeEach(() => {
  storage.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => void storage.set(key, value),
  });
  return () => vi.unstubAllGlobals();
});

const items = ['b', 'c', 'a'].map((id) => ({ id, title: id.toUpperCase() }));
const order = () => orderRecent(items, 'key').map(({ id }) => id);

test('what was used last comes first, the rest by title', () => {
  expect(order()).toEqual(['a', 'b', 'c']);
  for (const id of ['c', 'b', 'c', 'gone']) rememberRecent('key', id);
  expect(order()).toEqual(['c', 'b', 'a']);
  for (let n = 0; n < 100; n++) rememberRecent('key', `n${n}`);
  expect(JSON.parse(storage.get('key') ?? '')).toHaveLength(100);
  expect(order()).toEqual(['a', 'b', 'c']);
});

test.each(['no list', '{"a":1}'])('%s is neither used nor overwritten', (text) => {
  storage.set('key', text);
  rememberRecent('key', 'c');
  expect(storage.get('key')).toBe(text);
  expect(order()).toEqual(['a', 'b', 'c']);
});
