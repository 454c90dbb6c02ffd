import { Refusal } from '../contracts/operation.js';
import { isDiskRefusal } from '../kernel/errors.js';

export const refused = (reason: string): Refusal => new Refusal('INVALID_REQUEST', reason);

export const beingDeleted = (): Refusal => refused('Schedule deletion is in progress. Retry afterward.');

/** Whatever has gone wrong, the caller is told in its own words. A full disk is no fault of the request. */
export function explain(error: unknown): never {
  if (isDiskRefusal(error)) throw error;
  const reason = (error instanceof Error && error.message) || 'Schedule unavailable. Check workspace access.';
  throw Object.assign(refused(reason), error instanceof Refusal ? {} : { cause: error });
}
