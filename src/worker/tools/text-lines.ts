const LINE_FEED = 10;

/** One line of a text in UTF-8, found without decoding the others. */
export interface Line {
  /** Counted from 1. */
  readonly number: number;
  readonly start: number;
  /** Where the line feed stands, or the text ends. */
  readonly end: number;
}

export function* linesOf(bytes: Buffer): Generator<Line> {
  for (let line = lineAt(bytes, 1, 0); line.start < bytes.length; line = lineAt(bytes, line.number + 1, line.end + 1)) {
    yield line;
  }
}

/** The line with its neighbours, at most `radius` on each side. */
export function linesAround(bytes: Buffer, line: Line, radius: number): Line[] {
  const lines = [line];
  for (let { number, start } = line; start > 0 && lines.length <= radius; ) {
    const end = start - 1;
    start = end > 0 ? bytes.lastIndexOf(LINE_FEED, end - 1) + 1 : 0;
    number -= 1;
    lines.unshift({ number, start, end });
  }
  for (let { number, end } = line; end + 1 < bytes.length && number < line.number + radius; ) {
    const next = lineAt(bytes, number + 1, end + 1);
    ({ number, end } = next);
    lines.push(next);
  }
  return lines;
}

function lineAt(bytes: Buffer, number: number, start: number): Line {
  const end = bytes.indexOf(LINE_FEED, start);
  return { number, start, end: end < 0 ? bytes.length : end };
}
