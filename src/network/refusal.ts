import { Refusal } from '../contracts/operation.js';

/** For what the caller can put right. */
export const refused = (detail: string): Refusal => new Refusal('INVALID_REQUEST', detail);
