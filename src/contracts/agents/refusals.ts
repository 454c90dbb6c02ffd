import { Refusal } from '../operation.js';

/** What the caller has seen is out of date, or other work is in the way. */
export const conflict = (detail: string): Refusal => new Refusal('AGENT_CONFLICT', detail);

/** What is asked for, or what lies on the disk, is not fit for an agent. */
export const invalid = (detail: string): Refusal => new Refusal('AGENT_INVALID', detail);
