import { Refusal } from '../../contracts/operation.js';
import { failedWith } from '../../kernel/errors.js';
import { ConnectionError } from '../errors.js';

/** Ends a mail request in words of our own: servers quote passwords, addresses and mail. */
export class MailError extends Refusal {
  constructor(text: string) {
    super('CONNECTION_READ_FAILED', text);
  }
}

export const CHANGED = 'Connection changed. Refresh and retry.';

/** What is ours is told as it is. Of everything else the log gets the code, and the caller `text`. */
export function explained(error: unknown, text: string): Refusal {
  if (error instanceof Refusal && error.code === 'CONNECTION_READ_FAILED') return error;
  if (error instanceof ConnectionError && error.reason === 'conflict') return new MailError(CHANGED);
  if (failedWith(error, 'ENOSPC', 'EDQUOT', 'EROFS')) return new MailError('Nothing was saved.').because(error);
  const { name = '', code = name } = error as { name?: string; code?: unknown };
  return new MailError(text).because(new Error(String(code)));
}
