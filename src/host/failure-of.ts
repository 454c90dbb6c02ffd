import { type Failure, failure } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';
import { isDiskRefusal } from '../kernel/errors.js';
import { StoredFileError } from '../kernel/json-store.js';

/** The one place in which an error becomes the record that callers read. */
export function failureOf(error: unknown, operation: string): Failure {
  if (error instanceof Refusal) {
    if (error.cause instanceof Error) console.error(`${operation} was refused: ${error.cause.message}`);
    const refused = failure(error.code, operation, [...error.fields], error.detail);
    return { ok: false, error: { ...refused.error, ...error.amend } };
  }
  const reason = storageReason(error);
  const { error: unexpected } = failure(reason ? 'AGENT_STORAGE_FAILED' : 'INTERNAL_ERROR', operation, [], reason);
  console.error(`${operation} failed (${unexpected.correlationId}):`, error);
  return { ok: false, error: { ...unexpected, partialState: 'unknown' } };
}

/** Of what the user can mend, the file and what is wrong with it. */
function storageReason(error: unknown): string | undefined {
  if (error instanceof StoredFileError) return error.reason;
  if (!isDiskRefusal(error)) return undefined;
  const [reason = ''] = error.message.split(', ');
  return error.path ? `${error.path}: ${reason}` : reason;
}
