/** From one row up to, but not including, another one. */
export interface Span {
  from: number;
  to: number;
}
/** A row that is drawn, with room above it for those that are not. */
export interface DrawnRow {
  index: number;
  room: number;
}

/** The rows that overlap a stretch, counted from the top of the first one. */
export function spanOf(heights: readonly number[], top: number, bottom: number): Span {
  const span = { from: heights.length, to: 0 };
  let y = 0;
  heights.forEach((height, index) => {
    if (y < bottom && y + height > top) {
      span.from = Math.min(span.from, index);
      span.to = index + 1;
    }
    y += height;
  });
  return span;
}

/**
 * Draws a span, and wherever the keyboard can go next: the row with the focus, its neighbours and both ends. So the last
 * row is always there, and nothing is left out below it.
 */
export function drawRows(heights: readonly number[], { from, to }: Span, focused: number): DrawnRow[] {
  const wanted = new Set([0, focused - 1, focused, focused + 1, heights.length - 1]);
  const drawn: DrawnRow[] = [];
  let room = 0;
  heights.forEach((height, index) => {
    const isDrawn = wanted.has(index) || (index >= from && index < to);
    if (isDrawn) drawn.push({ index, room });
    room = isDrawn ? 0 : room + height;
  });
  return drawn;
}
