import { cell, type Table } from './cell.js';

const LEAST = 72;
const MOST = 360;
const PADDING = 28;
const WIDE_CHARACTER = 13;
const NARROW_CHARACTER = 8;

/** How wide each column likes to be, in pixels. It follows from all rows, so that no page of them moves the columns. */
export const columnWidths = ({ columns, rows }: Table): number[] =>
  columns.map(({ key, label }) => {
    const widest = Math.max(widthOf(label) + 16, ...rows.map(({ values }) => widthOf(cell(values[key]))));
    return Math.min(MOST, Math.max(LEAST, widest + PADDING));
  });

function widthOf(text: string): number {
  let width = 0;
  for (let index = 0; index < text.length && width < MOST; index++) {
    width += text.charCodeAt(index) > 255 ? WIDE_CHARACTER : NARROW_CHARACTER;
  }
  return width;
}
