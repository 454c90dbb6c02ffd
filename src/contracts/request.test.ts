import { expect, test } from 'vitest';
import { fitsBorder, RequestSchema } from './request.js';

const status = { operation: 'app.status' };

test.each([
  [status, true],
  [{ ...status, input: null }, true],
  [{ ...status, idempotencyKey: 'a-Z_9'.repeat(16) }, true],
  [{ ...status, idempotencyKey: 'a'.repeat(81) }, false],
  [{ ...status, idempotencyKey: '' }, false],
  [{ ...status, idempotencyKey: 'a.b' }, false],
  [{ ...status, idempotencyKey: 'é' }, false],
  [{ ...status, idempotencyKey: 'a\n' }, false],
  [{ ...status, inputs: {} }, false],
  [{ operation: 'app.Status' }, false],
  [{ operation: 'app.status ' }, false],
  [{ operation: 'constructor' }, false],
  [{}, false],
  ['app.status', false],
])('%j is a request: %s', (value, valid) => {
  expect(RequestSchema.safeParse(value).success).toBe(valid);
});

test('a border counts bytes, not characters', () => {
  const frame = JSON.stringify({ ok: true, data: '' }).length;
  const reply = (bytes: number) => ({ ok: true, data: 'é'.repeat((bytes - frame) / 2) });
  expect([fitsBorder(reply(32_768)), fitsBorder(reply(32_770))]).toEqual([true, false]);
});
