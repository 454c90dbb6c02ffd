import { expect, test } from 'vitest';
import { classifyProviderError, codexFailureDetail, failureDetail } from './provider-failure.js';

test.each([
  ['HTTP 401 Unauthorized', 'credential-rejected'],
  ['Error 4010: Authentication_Error', 'credential-rejected'],
  ['error 4010', 'failed'],
  ['404: no such model', 'model-unavailable'],
  ['403 and 404', 'credential-rejected'],
  ['No endpoints found for this model', 'model-unavailable'],
  ['Request aborted: timeout', 'timeout'],
  ['timeout\nThe request was aborted', 'timeout'],
  ['timeout', 'failed'],
])('%j is classified as %s', (message, kind) => {
  expect(classifyProviderError(message)).toBe(kind);
});

test.each([
  ['fetch failed (401)', 'The model connection failed'],
  ['Status 1401', 'Codex authentication was rejected.'],
  ['Model not found', 'Codex denied access'],
  ['Service unavailable', 'The Codex service is temporarily overloaded'],
  ['You have hit your Usage Limit', 'Codex usage or rate limit reached.'],
  ['something sk-secret', 'The Codex request failed.'],
])('%j of a subscription is told as advice: %s', (message, advice) => {
  expect(codexFailureDetail(message)).toMatch(advice);
  expect(codexFailureDetail(message)).not.toContain('secret');
});

test('the id of a request says nothing about the sign-in', () => {
  const message = '500 server_error: Please include the request ID 5a401ad4-1404-4290-8503-444455556666.';
  expect(failureDetail('openai-codex', message, [])).toMatch('The Codex request failed.');
});
