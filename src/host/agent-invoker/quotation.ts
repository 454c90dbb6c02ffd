/**
 * Ends a clause: a mark between two words, or one of the full width, which needs no space behind it. Beside letters of
 * languages that are written without spaces, neither does any other mark. A dash stands alone, as in lists.
 */
const mark =
  /[.!?;:,…]+(?=\s|$|\p{Lo})|(?<=\p{Lo})[.!?;:,…]+|[。！？；：，、…“”„«»"「」『』（）()]+|(?<=^|\s)[-–—*•](?=\s)|\n+/u;

const clausesOf = (text: string): string[] =>
  text
    .replaceAll('’', "'")
    .split(mark)
    .map((clause) => clause.trim().replace(/\s+/g, ' '))
    .filter((clause) => clause !== '');

/** Whether the quotation is a whole clause of the message, or several in a row. A few letters of it prove nothing. */
export function quotesClause(message: string, quotation: string): boolean {
  const said = clausesOf(message);
  const quoted = clausesOf(quotation);
  const isAt = (start: number) => quoted.every((clause, index) => said[start + index] === clause);
  return quoted.length > 0 && said.some((_, start) => isAt(start));
}
