import type { OutputDiagnosticsSchema } from '../../outputs/output-result.js';

const MAX_WARNINGS = 8;
const MAX_WARNING_CHARS = 240;

/** Chinese, Japanese and Korean characters, full-width forms and emoji. */
const wide = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3040, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe10, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f300, 0x1faff],
  [0x20000, 0x3fffd],
] as const;

/** About how many columns the text fills. A wide character takes two. */
export function visualWidth(text: string): number {
  let width = 0;
  for (let at = 0; at < text.length; at++) {
    const point = text.codePointAt(at) ?? 0;
    if (point > 0xffff) at++;
    width += point >= 0x1100 && wide.some(([first, last]) => point >= first && point <= last) ? 2 : 1;
  }
  return width;
}

/** A text as it stands between the quotation marks of a warning. */
export function clip(text: string, maxLength = 18): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > maxLength ? `${beginning(line, maxLength - 1)}…` : line;
}

export function finalize(warnings: Iterable<string>): OutputDiagnosticsSchema {
  const kept = [...warnings]
    .slice(0, MAX_WARNINGS)
    .map((text) => (text.length > MAX_WARNING_CHARS ? `${beginning(text, MAX_WARNING_CHARS - 3)}...` : text));
  return { status: kept.length > 0 ? 'needs_polish' : 'good', warnings: kept };
}

/** The first characters of a text, never with half of one at the end. */
const beginning = (text: string, length: number): string => text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
