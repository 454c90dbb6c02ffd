import { expect, test } from 'vitest';
import { isOperationId } from './catalogue.js';
import { errorCodes, errorMetadata, failure } from './failure.js';

const bare = errorMetadata.SAVE_FAILED.message;

test.each([
  ['nothing', undefined, bare],
  ['blanks only', ' \n\t ', bare],
  ['several lines', ' The disk\r\n\tis \u00a0 full. ', `${bare} The disk is full.`],
  ['too long a text', 'ab '.repeat(100), `${bare} ${'ab '.repeat(80)}`],
  ['a cut within a character', `${'a'.repeat(239)}😀`, `${bare} ${'a'.repeat(239)}`],
])('a message ends with its detail: %s', (_, detail, message) => {
  expect(failure('SAVE_FAILED', 'settings.update', [], detail).error.message).toBe(message);
});

test('whoever is refused for a reason of its own does not read that system agents are protected', () => {
  const messageOf = (detail?: string) => failure('AGENT_PROTECTED', 'agents.update', [], detail).error.message;
  expect(messageOf('Only the user can configure Bash.')).toBe('Only the user can configure Bash.');
  expect(messageOf()).toBe(errorMetadata.AGENT_PROTECTED.message);
});

test('a failure tells what to read, what to do and whether work may be half done', () => {
  const { correlationId, ...error } = failure('EXECUTION_FAILED', 'agents.create', ['target.id']).error;
  expect(error).toEqual({
    code: 'EXECUTION_FAILED',
    operation: 'agents.create',
    message: errorMetadata.EXECUTION_FAILED.message,
    retryable: true,
    invalidParameters: ['target.id'],
    partialState: 'unknown',
    documentation: 'ruruvevev operations describe agents.create',
    nextActions: [{ type: 'operation', value: 'execution.status' }],
  });
  expect(correlationId).toMatch(/^[0-9a-f-]{36}$/);
  expect(failure('EXECUTION_BUSY', 'request').error).toMatchObject({
    partialState: 'unchanged',
    documentation: 'ruruvevev --help',
  });
});

test('the next step of every code is an operation that exists or a sentence for a person', () => {
  for (const code of errorCodes) {
    const [next] = failure(code, 'request').error.nextActions;
    expect(isOperationId(next?.value ?? ''), code).toBe(next?.type === 'operation');
    if (next?.type === 'human') expect(next.value).toMatch(/^[A-Z].* .*\.$/);
  }
});
