import type { FailureRecord } from '../../../contracts/failure.js';

/** The host's message and which fields to look at. */
export const describeFailure = ({ message, invalidParameters }: FailureRecord): string =>
  invalidParameters.length ? `${message} Check ${invalidParameters.join(' and ')}.` : message;
