import { Refusal } from '../contracts/operation.js';
import { isDiskRefusal } from '../kernel/errors.js';

export const refused = (reason: string): Refusal => new Refusal('INVALID_REQUEST', reason);

export const beingDeleted = (): Refusal => refused('Schedule deletion is in progress. Retry afterward.');

/** Whatever has gone wrong, the caller is told in its own words. A disk that is full or away is no fault of the request. */
export function explain(error: unknown): unknown {
  if (isDiskRefusal(error) || (error instanceof Refusal && error.code === 'AGENT_STORAGE_FAILED')) return error;
  const reason = (error instanceof Error && error.message) || 'Schedule unavailable. Check workspace access.';
  return error instanceof Refusal ? refused(reason) : refused(reason).because(error);
}
