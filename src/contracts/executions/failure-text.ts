import { errorCodes, failure } from '../failure.js';
import type { ExecutionOutcomeSchema } from './execution-outcome.js';

/** What the user is told of an execution that has failed: the text of the code, and then what happened. */
export function failureText({ target, failure: cause }: Pick<ExecutionOutcomeSchema, 'target' | 'failure'>): string {
  const { code = 'EXECUTION_FAILED', message = '' } = cause ?? {};
  if (target.id === 'create-agent' && code === 'EXECUTION_TIMEOUT' && message !== '') return message;
  const known = errorCodes.find((candidate) => candidate === code) ?? 'EXECUTION_FAILED';
  return failure(known, 'execution', [], message).error.message;
}
