import { expect, test } from 'vitest';
import { summarizeEvaluationUsage } from './evaluation-usage.js';

test('the cost of an evaluation is known when that of every answer is', () => {
  const answer = (totalTokens: number, total?: number) => ({
    type: 'message',
    message: { role: 'assistant', usage: { totalTokens, ...(total && { cost: { total } }) } },
  });
  const asked = { type: 'message', message: { role: 'user', content: 'Hi' } };
  expect(summarizeEvaluationUsage([asked, answer(100, 0.01), answer(0), answer(50, 0.02)])).toEqual({
    tokens: 150,
    cost: { amount: 0.03, currency: 'USD', source: 'pi-estimate' },
  });
  expect(summarizeEvaluationUsage([answer(100, 0.01), answer(50)])).toEqual({ tokens: 150, cost: null });
  expect(summarizeEvaluationUsage([asked])).toEqual({ tokens: null, cost: null });
});
