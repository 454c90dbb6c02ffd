import { expect, test } from 'vitest';
import { estimateCost } from './estimate-cost.js';
import { found, usage } from './price-page.fixture.js';

const { rates } = found;

test.each([
  [[], rates, null],
  [[usage({ cacheWrite: 1 })], rates, null],
  [[usage(), usage({ input: 0, output: 0, cacheRead: 2_000_000 })], { ...rates, cacheRead: 0.3 }, 11.1],
])('%j at %j costs %s', (rows, prices, cost) => {
  expect(estimateCost(rows, prices)).toBe(cost);
});
