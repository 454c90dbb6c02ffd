/** The largest request and the largest reply envelope that cross a border, in UTF-8 bytes of JSON. */
export const MAX_JSON_BYTES = 32_768;
/** What is said of a larger request, after what it is. */
export const EXCEEDS_LIMIT = `exceeds ${MAX_JSON_BYTES} UTF-8 bytes. Put longer content into a file and name the file.`;
/** What is said of a request that no program can follow to its end. */
export const TOO_DEEP = 'The input is nested too deeply.';
/** The most that the data of one reply may fill; the rest is room for the envelope around it. */
export const JSON_PAYLOAD_BUDGET = MAX_JSON_BYTES - 1_024;
/** Counted in UTF-16 units, after trimming. */
export const MAX_PROMPT_CHARS = 64_000;
