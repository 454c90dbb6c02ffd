import { Refusal } from '../contracts/operation.js';
import { storageFault } from '../kernel/storage-fault.js';

/** Refuses with what an error says itself, or with this. */
export const messageOr =
  (otherwise: string) =>
  (error: unknown): Refusal =>
    new Refusal('INVALID_REQUEST', storageFault(error) ?? ((error instanceof Error && error.message) || otherwise));
