/*
 * Checks through `inspect` how coded errors and refusals appear in the log, with causes joined by
 * arrows.
 */
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { CodedError } from '../kernel/errors.js';
import { Refusal } from './operation.js';

test('a foreseen failure is one line of the log, and a fault of the program keeps its stack', () => {
  const offline = Object.assign(new Error('connect ECONNREFUSED 127.0.0.1:9'), { code: 'ECONNREFUSED' });
  const fetched = new CodedError('unreachable', offline.message, [], {
    cause: new TypeError('fetch failed', { cause: offline }),
  });
  // The innermost message repeats the outer one, so it is not added again, and its `code` keeps
  // the stack out.
  expect(inspect(fetched)).toBe('CodedError: connect ECONNREFUSED 127.0.0.1:9 ← fetch failed');
  const refusal = new Refusal('AGENT_STORAGE_FAILED', 'The folder is away.');
  expect(inspect(refusal)).toBe('Refusal: The folder is away.');
  // A `TypeError` without a code counts as a fault of the program, so its stack follows.
  expect(inspect(refusal.because(new TypeError('x is undefined')))).toMatch(/away\. ← x is undefined\n.*\n +at /);
});
