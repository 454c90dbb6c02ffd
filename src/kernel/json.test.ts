import { expect, test } from 'vitest';
import { compareTexts } from './collation.js';
import { canonicalJson } from './json.js';

test('equal values give equal JSON, whatever the order of their keys', () => {
  const texts = [
    '{"b":[{"y":1,"x":null}],"é":1,"e\\u0301":2,"a\\u0000":3,"a":4,"__proto__":{"d":1,"c":2},"10":0}',
    '{"10":0,"__proto__":{"c":2,"d":1},"a":4,"a\\u0000":3,"e\\u0301":2,"é":1,"b":[{"x":null,"y":1}]}',
  ];
  const [left, right] = texts.map((text) => canonicalJson(JSON.parse(text)));
  expect(left).toBe(right);
  expect(left).toContain('"__proto__":{"c":2,"d":1}');
  expect(canonicalJson([2, 1])).toBe('[2,1]');
});

test('texts have one order, in which only equal ones are equal', () => {
  const order = ['a', 'a\0', 'A', 'ä', 'b', 'z'];
  expect([...order].reverse().sort(compareTexts)).toEqual(order);
});
