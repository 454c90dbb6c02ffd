import { errorMetadata } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';
import { isDiskRefusal } from '../kernel/errors.js';

const askUser = (value: string) => ({
  nextActions: [
    { type: 'operation' as const, value: errorMetadata.OUTPUT_WRITE_FAILED.action },
    { type: 'human' as const, value },
  ],
});

/** For a change that failed and could not be undone: a person has to look at the place. */
export function uncertainRefusal(detail: string, place: string): Refusal {
  const inspect = `Inspect the preserved file at ${place} under the execution's output folder before retrying.`;
  return new Refusal('OUTPUT_WRITE_FAILED', detail, [], { partialState: 'unknown', ...askUser(inspect) });
}

/** Nobody else can mend a disk that is full or may not be written to. */
const helpWith = (error: unknown) =>
  isDiskRefusal(error) ? askUser(`Make room on the disk or allow writing there, then retry (${error.code}).`) : {};

/** Gives the handler of a failure that has left everything as it was. */
export const tellUnchanged =
  (detail: string) =>
  (error: unknown): never => {
    if (error instanceof Refusal) throw error;
    throw new Refusal('OUTPUT_WRITE_FAILED', detail, [], helpWith(error)).because(error);
  };

/** What was not foreseen may have left a change half done. */
export function explainUnexpected(error: unknown): never {
  if (error instanceof Refusal) throw error;
  const amend = { partialState: 'unknown' as const, ...helpWith(error) };
  throw new Refusal('OUTPUT_WRITE_FAILED', undefined, [], amend).because(error);
}
