import { type Failure, failure } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';
import { failedWith, isMissing } from '../kernel/errors.js';

/** The one place in which an error becomes the record that callers read. */
export function failureOf(error: unknown, operation: string): Failure {
  if (error instanceof Refusal) {
    if (error.cause instanceof Error) console.error(`${operation} was refused: ${error.cause.message}`);
    const refused = failure(error.code, operation, [...error.fields], error.detail);
    return { ok: false, error: { ...refused.error, ...error.amend } };
  }
  const transfer = operation === 'agents.import' || operation === 'agents.export';
  const unexpected = transfer
    ? failure('AGENT_STORAGE_FAILED', operation, [], transferDetail(error))
    : failure('INTERNAL_ERROR', operation);
  console.error(`${operation} failed (${unexpected.error.correlationId}):`, error);
  return unexpected;
}

/** Bundles lie where the user chose, so the user can often mend what the system says. */
function transferDetail(error: unknown): string {
  if (failedWith(error, 'EEXIST')) return 'The export file already exists. Choose a new filename.';
  if (isMissing(error)) {
    return 'A required file or directory was not found. Check the bundle path and source resources.';
  }
  return 'Transfer could not finish. Check file access and dependency limits; copied dependencies may remain. Retry import with the same unchanged file and request key.';
}
