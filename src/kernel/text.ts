/** How much of a text may stay. Every limit given holds. */
export interface TextLimit {
  /** UTF-16 units, as in `length`. */
  units?: number;
  /** Characters, of which some take two units. */
  characters?: number;
  /** UTF-8 bytes. */
  bytes?: number;
  /** UTF-8 bytes as a JSON string, with its quotes and escapes. */
  jsonBytes?: number;
}

/** The longest beginning of `text`, from `from` on, that fits. It never splits a character. */
export const cutText = (text: string, limit: TextLimit, from = 0): string =>
  text.slice(from, cutEnd(text, limit, from));

/** The text as a part of a regular expression, which finds it as it is written. */
export const literally = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Where `cutText` cuts. */
function cutEnd(text: string, limit: TextLimit, from = 0): number {
  let end = Math.min(from + (limit.units ?? text.length), text.length);
  if (end < text.length && end > from && isHighSurrogate(text.charCodeAt(end - 1))) end--;
  if ((limit.characters ?? limit.bytes ?? limit.jsonBytes) === undefined) return end;

  let characters = limit.characters ?? Number.POSITIVE_INFINITY;
  let bytes = limit.bytes ?? Number.POSITIVE_INFINITY;
  let jsonBytes = (limit.jsonBytes ?? Number.POSITIVE_INFINITY) - 2;
  for (let position = from; position < end; ) {
    const point = text.codePointAt(position) ?? 0;
    characters--;
    bytes -= utf8Bytes(point);
    jsonBytes -= jsonStringBytes(point);
    if (characters < 0 || bytes < 0 || jsonBytes < 0) return position;
    position += point > 0xffff ? 2 : 1;
  }
  return end;
}

const isHighSurrogate = (unit: number): boolean => unit >= 0xd800 && unit < 0xdc00;
const isSurrogate = (point: number): boolean => point >= 0xd800 && point < 0xe000;

const utf8Bytes = (point: number): number => (point < 0x80 ? 1 : point < 0x800 ? 2 : point < 0x10000 ? 3 : 4);

function jsonStringBytes(point: number): number {
  if (point < 0x20) return '\b\t\n\f\r'.includes(String.fromCharCode(point)) ? 2 : 6;
  if (point === 0x22 || point === 0x5c) return 2; // quote, backslash
  return isSurrogate(point) ? 6 : utf8Bytes(point);
}
