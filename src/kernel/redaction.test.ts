import { expect, test } from 'vitest';
import { redactDetail, safeEvidence } from './redaction.js';

const evidence = (value: unknown, secrets?: string[]) => safeEvidence(value, secrets).data;

test.each([
  ['five five! and sixsix', 'five five! and [REDACTED]'],
  ['first-secret-and-more', '[REDACTED]'],
  ['a (b|c)$& secret', 'a [REDACTED] secret'],
  ['key sk-or-v1-0123456789abcdef, sk-short', 'key [REDACTED], sk-short'],
  ['sent BEARER abc/def+ghi== to it', 'sent Bearer [REDACTED] to it'],
  ['x-api-key: abc123; token=abc', 'x-api-key: "[REDACTED]"; token=abc'],
  ['Authorization: Basic dXNlcjpwYXNz', 'Authorization: "[REDACTED]"'],
  ['Set-Cookie: id=1; session=s3; next', 'Set-Cookie: "[REDACTED]"'],
  [`my_password = 'a b', "secret": "c\\"d", n`, `my_password = "[REDACTED]", "secret": "[REDACTED]", n`],
])('%s', (text, safe) => {
  expect(evidence(text, ['five!', 'sixsix', 'first-secret', 'first-secret-and-more', '(b|c)$&'])).toBe(safe);
});

test('values lose credentials and private thoughts by their keys, also inside JSON text', () => {
  const value = { Authorization: { a: 1 }, password: 42, note: 'fine', part: { type: 'thinking', text: 'hm' } };
  const safe =
    '{"Authorization":"[REDACTED]","password":"[REDACTED]","note":"fine","part":{"type":"thinking","omitted":true}}';
  expect(evidence(value)).toBe(safe);
  expect(evidence(` ${JSON.stringify(value)}`)).toBe(safe);
  expect(evidence({ body: JSON.stringify(value) })).toBe(JSON.stringify({ body: safe }));
  expect([evidence('{not json'), evidence(undefined), evidence(null)]).toEqual(['{not json', 'null', 'null']);
});

test('the bytes of pictures are left out, however a provider names them', () => {
  const data = 'iVBORw0KGgo=';
  expect(
    evidence([
      { type: 'image', mimeType: 'image/png', data },
      { source: { type: 'base64', media_type: 'image/png', data } },
      { image_url: { url: `data:image/png;base64,${data}` } },
      { type: 'file', mediaType: 'image/png', data: new Uint8Array(9) },
      { type: 'note', data },
    ]),
  ).toBe(
    '[{"type":"image","mimeType":"image/png","data":"[OMITTED]"},' +
      '{"source":{"type":"base64","media_type":"image/png","data":"[OMITTED]"}},' +
      '{"image_url":{"url":"data:image/png;base64,[OMITTED]"}},' +
      '{"type":"file","mediaType":"image/png","data":"[OMITTED]"},' +
      `{"type":"note","data":"${data}"}]`,
  );
});

test('depth and length are bounded', () => {
  const nested = (depth: number): unknown => (depth === 0 ? 'core' : [nested(depth - 1)]);
  expect(evidence(nested(32))).toContain('core');
  expect(evidence(nested(33))).toContain('[REDACTED: nested evidence]');
  expect(safeEvidence('x'.repeat(200_000))).toEqual({ data: 'x'.repeat(128_000), truncated: true });
});

test('a failure detail is one short line without any part of a credential', () => {
  expect(redactDetail(' bad\n key  pk-live_123 ')).toBe('bad key [redacted]');
  const detail = redactDetail(`${'x'.repeat(230)}credential-one`, ['credential', 'credential-one']);
  expect(detail).toBe(`${'x'.repeat(230)}[redacted]`);
});

test('what is cut off is not cleaned, and the rest is the same as without a cut', () => {
  const messages = Array.from({ length: 40 }, (_, i) => ({
    role: 'user',
    text: `"${i}"`,
    more: { raw: '{"a":[1,"b"]}' },
  }));
  const whole = safeEvidence(messages).data;
  for (const limit of [0, 1, 100, 1_234, whole.length - 1, whole.length]) {
    expect(safeEvidence(messages, [], limit)).toEqual({ data: whole.slice(0, limit), truncated: limit < whole.length });
  }
});
