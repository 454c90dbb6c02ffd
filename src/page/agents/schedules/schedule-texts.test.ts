import { expect, test } from 'vitest';
import { reasonOf } from './schedule-texts.js';

test('why a run has failed is told in words, and what is told already stays', () => {
  expect(reasonOf('execution.start: PROVIDER_CREDENTIAL_MISSING')).toContain('save an API key');
  for (const failure of ['The disk is full: ENOSPC', 'execution.start: constructor', 'x: SOMETHING_ELSE']) {
    expect(reasonOf(failure)).toBe(failure);
  }
});
