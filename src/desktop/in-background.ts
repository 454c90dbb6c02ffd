import { setTimeout as wait } from 'node:timers/promises';

/** Tells of a failure in one line of the terminal, for whoever started the application there. */
export const tellFailure = (error: unknown): void =>
  console.error(error instanceof Error ? error.message.replace(/\s+/g, ' ') : error);

/** For what the user did in a window, in the tray or on a notice: nobody waits for it. */
export const inBackground = (work: Promise<unknown>): void => void work.catch(tellFailure);

const PATIENCE_MS = 3_000;

/** For callers that soon give up, while a browser may take longer to open a window. What is not done by then goes on. */
export async function inTime(work: Promise<unknown>): Promise<void> {
  let isAwaited = true;
  const done = work.catch((error) => {
    if (isAwaited) throw error;
    tellFailure(error);
  });
  await Promise.race([done, wait(PATIENCE_MS, undefined, { ref: false })]);
  isAwaited = false;
}
