/** In one line of the terminal, for whoever started the application there. */
export const tellFailure = (error: unknown): void =>
  console.error(error instanceof Error ? error.message.replace(/\s+/g, ' ') : error);

/** For what the user did in a window, in the tray or on a notice: nobody waits for it. */
export const inBackground = (work: Promise<unknown>): void => void work.catch(tellFailure);
