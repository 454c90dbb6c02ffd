import { type Failure, failure } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import { storageFault } from '../../kernel/storage-fault.js';

/** The one place in which an error becomes the record that callers read. */
export function failureOf(error: unknown, operation: string): Failure {
  if (error instanceof Refusal) {
    if (error.cause instanceof Error) console.error(`${operation} was refused: ${error.cause.message}`);
    const { code, fields, detail = '' } = error;
    const fault = storageFault(error.cause) ?? '';
    const told = detail.includes(fault) ? detail : `${detail} ${fault}`.trim();
    const refused = failure(code, operation, [...fields], told || undefined);
    return { ok: false, error: { ...refused.error, ...error.amend } };
  }
  const reason = storageFault(error);
  const { error: unexpected } = failure(reason ? 'AGENT_STORAGE_FAILED' : 'INTERNAL_ERROR', operation, [], reason);
  console.error(`${operation} failed (${unexpected.correlationId}):`, error);
  return { ok: false, error: { ...unexpected, partialState: 'unknown' } };
}
