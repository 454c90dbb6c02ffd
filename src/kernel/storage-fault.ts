import { Refusal } from '../contracts/operation.js';
import { CodedError, failedWith, isDiskRefusal } from './errors.js';
import { StoredFileError } from './json-store.js';

/**
 * What the user can mend of a failure, wherever it lies below the error: which file it is, what is wrong and what to do.
 * Undefined for everything else.
 */
export function storageFault(error: unknown): string | undefined {
  if (error instanceof StoredFileError) return error.reason;
  if (error instanceof Refusal && error.code === 'AGENT_STORAGE_FAILED') return error.detail;
  if (error instanceof CodedError && error.code.startsWith('database-')) return error.detail;
  if (isDiskRefusal(error)) {
    const { path, message } = error;
    const unsaved = path ? ` This could not be saved: ${path}` : '';
    if (failedWith(error, 'ENOSPC', 'EDQUOT')) return `The disk is full. Make room on it, then retry.${unsaved}`;
    const [reason = ''] = message.replace(/^E[A-Z]+: /, '').split(', ');
    return path ? `${path}: ${reason}` : reason;
  }
  return error instanceof Error && error.cause !== undefined ? storageFault(error.cause) : undefined;
}
