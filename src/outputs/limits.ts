/** The limit of text files: what can be read, edited and written. */
export const MAX_FILE_BYTES = 2 ** 20;
/** The limit of generated files, and of those that are looked into at all. */
export const MAX_BINARY_OUTPUT_BYTES = 10 * 2 ** 20;
