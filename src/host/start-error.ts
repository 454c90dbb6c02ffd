import { Refusal } from '../contracts/operation.js';
import { startErrors } from '../desktop/texts.js';

/** Ends the start, since a part did not open that the application cannot do without. */
export class StartError extends Error {
  override readonly name = 'StartError';
  readonly title: string;
  /** What the user can do. The message adds what was wrong, for whoever mends it. */
  readonly text: string;

  constructor(part: keyof typeof startErrors, cause: unknown) {
    const { title, text }: { title: string; text?: string } = startErrors[part];
    const reasons = reasonsOf(cause);
    super(`${title}: ${text ? `${text} ${reasons}` : reasons}`, { cause });
    this.title = title;
    this.text = text ?? reasons;
  }
}

function reasonsOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  // What lies below other errors is for programmers.
  return error instanceof Refusal && error.cause ? `${error.message} ${reasonsOf(error.cause)}` : error.message;
}

/** For `catch`: `await store.load().catch(cannotStartWithout('settings'))`. */
export const cannotStartWithout = (part: keyof typeof startErrors) => (cause: unknown) => {
  throw new StartError(part, cause);
};
