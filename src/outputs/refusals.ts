import { errorMetadata } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';

/** For a change that failed and could not be undone: a person has to look at the place. */
export function uncertainRefusal(detail: string, place: string): Refusal {
  const inspect = `Inspect the preserved file at ${place} under the execution's output folder before retrying.`;
  return new Refusal('OUTPUT_WRITE_FAILED', detail, [], {
    partialState: 'unknown',
    nextActions: [
      { type: 'operation', value: errorMetadata.OUTPUT_WRITE_FAILED.action },
      { type: 'human', value: inspect },
    ],
  });
}

/** Gives the handler of a failure that has left everything as it was. */
export const tellUnchanged =
  (detail: string) =>
  (error: unknown): never => {
    if (error instanceof Refusal) throw error;
    throw Object.assign(new Refusal('OUTPUT_WRITE_FAILED', detail), { cause: error });
  };

/** What was not foreseen may have left a change half done. */
export function explainUnexpected(error: unknown): never {
  if (error instanceof Refusal) throw error;
  throw Object.assign(new Refusal('OUTPUT_WRITE_FAILED', undefined, [], { partialState: 'unknown' }), { cause: error });
}
