import { HostRefusal } from '../bridge.js';
import type { Faults } from '../kit/faults.js';

/** A value that cannot be saved, and the name of its `Field`. */
export class FieldFault extends Error {
  constructor(
    readonly field: string,
    message: string,
  ) {
    super(message);
  }
}

/**
 * Which fields are at fault, as far as that is known: the words stand beside the buttons, in view whatever category is
 * open. The host names fields by their place in the request.
 */
export function faultsIn(failure: unknown): Faults {
  if (failure instanceof FieldFault) return { [failure.field]: true };
  if (!(failure instanceof HostRefusal)) return {};
  return Object.fromEntries(failure.failure.invalidParameters.map((name) => [name, true]));
}
