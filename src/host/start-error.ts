import { startErrors } from './texts.js';

/** Ends the start, since a part did not open that the application cannot do without. The cause is for whoever mends it. */
export class StartError extends Error {
  override readonly name = 'StartError';
  readonly title: string;
  readonly text: string;

  constructor(part: keyof typeof startErrors, cause: unknown) {
    const { title, text } = startErrors[part];
    super(`${title}: ${text}`, { cause });
    this.title = title;
    this.text = text;
  }
}

/** For `catch`: `await store.load().catch(cannotStartWithout('settings'))`. */
export const cannotStartWithout = (part: keyof typeof startErrors) => (cause: unknown) => {
  throw new StartError(part, cause);
};
