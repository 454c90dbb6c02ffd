/** The most that one call shows of a file or of a command's output. */
export const MAX_LINES = 2000;
export const MAX_BYTES = 50 * 1024;
