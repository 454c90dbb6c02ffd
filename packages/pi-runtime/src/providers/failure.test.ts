import { expect, test } from 'vitest';
import { describeFailure } from './failure.js';
import { redactKey } from './redact-key.js';

const KEY = 'ab"12345678-end';

test.each([
  [
    'what the provider behind a gateway said',
    429,
    { error: { message: 'Provider returned error', code: 429, metadata: { raw: '{"error":{"message":"Too busy"}}' } } },
    { message: '429: Too busy', retryable: true },
  ],
  [
    'a bad key that comes as a bad request',
    400,
    [{ error: { code: 400, message: 'API key not valid.', status: 'INVALID_ARGUMENT' } }],
    { message: '400 invalid_api_key: API key not valid.', retryable: false },
  ],
  [
    'a wait inside the body',
    429,
    { error: { message: 'Quota.', status: 'RESOURCE_EXHAUSTED', details: [{ retryDelay: '17.5s' }] } },
    { message: '429 RESOURCE_EXHAUSTED: Quota.', retryable: true, retryAfterMs: 17_500 },
  ],
  [
    'an empty account, which no waiting fills',
    429,
    { error: { message: 'Pay.', type: 'insufficient_quota' } },
    { message: '429 insufficient_quota: Pay.', retryable: false },
  ],
  [
    'a plan that does not include this use',
    429,
    { error: { type: 'usage_not_included', message: 'Upgrade.', plan_type: 'free' } },
    { message: '429 usage_not_included: Upgrade.', retryable: false },
  ],
  [
    'a request with more tokens than a new account may send in a minute',
    429,
    { error: { message: 'Request too large for gpt-4.1 on tokens per min (TPM): Limit 30000, Requested 37313.' } },
    { message: expect.stringContaining('429: Request too large'), retryable: false, contextOverflow: true },
  ],
  [
    'an address at which nothing answers',
    404,
    { detail: 'Not Found' },
    { message: expect.stringMatching(/^404: Not Found\. Is the address .* complete/), retryable: false },
  ],
  [
    'a call in which the model has slipped',
    400,
    { error: { message: "Failed to call a function. See 'failed_generation'.", code: 'tool_use_failed' } },
    { message: expect.stringMatching(/^400 tool_use_failed/), retryable: 'once' },
  ],
  [
    'a model that is too large for this computer',
    500,
    { error: { message: 'model requires more system memory (9.8 GiB) than is available', type: 'api_error' } },
    { message: expect.stringContaining('500 api_error: model requires'), retryable: false },
  ],
  [
    'a plain detail',
    400,
    { detail: 'Maximum context length is 8192 tokens' },
    { message: '400: Maximum context length is 8192 tokens', retryable: false, contextOverflow: true },
  ],
  [
    'a question that leaves no room for the answer',
    400,
    { error: { message: 'input length and `max_tokens` exceed context limit: 9 + 9 > 10', type: 'invalid' } },
    { message: expect.stringContaining('400 invalid'), retryable: false, contextOverflow: true },
  ],
])('finds %s', (_name, statusCode, body, expected) => {
  expect(describeFailure({ statusCode, responseBody: JSON.stringify(body) }, KEY)).toEqual(expected);
});

test('a provider that has fallen silent is asked again once', () => {
  const cause = Object.assign(new Error('Body Timeout Error'), { code: 'UND_ERR_BODY_TIMEOUT' });
  const failure = describeFailure(new TypeError('terminated', { cause }));
  expect(failure).toEqual({ message: expect.stringMatching(/sent nothing for too long/), retryable: 'once' });
});

test.each(['SELF_SIGNED_CERT_IN_CHAIN', 'UNABLE_TO_GET_ISSUER_CERT_LOCALLY', 'ERR_TLS_CERT_ALTNAME_INVALID'])(
  'a certificate refused with %s is told, and not asked for again',
  (code) => {
    const cause = Object.assign(new Error('refused'), { code });
    const failure = describeFailure(new TypeError('fetch failed', { cause }));
    expect(failure).toEqual({ message: expect.stringMatching(/not trusted.*NODE_EXTRA_CA_CERTS/), retryable: false });
    expect(failure.message.length).toBeLessThanOrEqual(240); // the user sees no more of it
  },
);

test.each([
  [`key=${KEY}`, 'key=[redacted]'],
  ['{"key": "ab\\"12345678-end"}', '{"key": "[redacted]"}'],
  ['?key=ab%2212345678-end&x', '?key=[redacted]&x'],
  ['Key 12345678-end...', 'Key [redacted]'],
  ['Key ***-end is wrong', 'Key [redacted] is wrong'],
  ['sk-other-key-000000 or Bearer abc.def', '[redacted] or Bearer [redacted]'],
  ['The end... of 12 "ab" tries', 'The end... of 12 "ab" tries'],
])('redacts %s', (text, expected) => {
  expect(redactKey(text, KEY)).toBe(expected);
});
