const SHORTEST = 256;
const LONGEST = 8_192;
/** One place in a thousand is an end. */
const ENDS = 22;

/**
 * Cuts a text where its own last 32 bytes say so, and gives the ends of the pieces: texts that have a part in common have
 * pieces in common, wherever that part stands.
 */
export function endsOfPieces(text: Uint8Array): number[] {
  const ends: number[] = [];
  let start = 0;
  let recent = 0; // each byte moves one bit up with each that follows, and out after 32
  for (let position = 0; position < text.length; ) {
    recent = ((recent << 1) + (text[position] ?? 0)) | 0;
    position++;
    const length = position - start;
    if (length < SHORTEST || (length < LONGEST && Math.imul(recent, 0x9e3779b1) >>> ENDS !== 0)) continue;
    ends.push(position);
    start = position;
  }
  if (start < text.length) ends.push(text.length);
  return ends;
}
