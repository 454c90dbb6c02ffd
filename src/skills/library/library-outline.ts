import { endOfText } from '../../kernel/json.js';

const [QUOTE, OPEN, CLOSE, OPEN_LIST, CLOSE_LIST] = Buffer.from('"{}[]');

/** A list of skills, each a record that has the texts of its versions in another one. */
const aroundTexts = [OPEN_LIST, OPEN, OPEN];

export interface LibraryOutline {
  /** The JSON of the file, with the place of its texts in `texts` where those of each version stood. */
  readonly json: Buffer;
  readonly texts: readonly Buffer[];
}

/** Takes the texts out of the library's JSON without reading them: they are nearly all of it. */
export function outlineOf(bytes: Buffer): LibraryOutline {
  const around: (number | undefined)[] = [];
  const texts: Buffer[] = [];
  const rest: Buffer[] = [];
  let end = 0;
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at];
    if (byte === QUOTE) at = endOfText(bytes, at);
    else if (byte === OPEN && isAroundTexts(around)) {
      rest.push(bytes.subarray(end, at), Buffer.from(`${texts.length}`));
      end = endOfRecord(bytes, at) + 1;
      texts.push(bytes.subarray(at, end));
      at = end - 1;
    } else if (byte === OPEN || byte === OPEN_LIST) around.push(byte);
    else if (byte === CLOSE || byte === CLOSE_LIST) around.pop();
  }
  return { json: Buffer.concat([...rest, bytes.subarray(end)]), texts };
}

const isAroundTexts = (around: readonly (number | undefined)[]): boolean =>
  around.length === aroundTexts.length && around.every((byte, depth) => byte === aroundTexts[depth]);

function endOfRecord(bytes: Buffer, start: number): number {
  let depth = 0;
  for (let at = start; at < bytes.length; at++) {
    const byte = bytes[at];
    if (byte === QUOTE) at = endOfText(bytes, at);
    else if (byte === OPEN) depth++;
    else if (byte === CLOSE && --depth === 0) return at;
  }
  return bytes.length;
}
