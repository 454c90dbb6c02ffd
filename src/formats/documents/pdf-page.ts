import type { getDocumentProxy } from 'unpdf';
import { isRightToLeft } from '../../contracts/writing-direction.js';
import { jointOf } from './runs.js';

export type PdfPage = Awaited<ReturnType<Awaited<ReturnType<typeof getDocumentProxy>>['getPage']>>;
type Item = Awaited<ReturnType<PdfPage['getTextContent']>>['items'][number];
type Letters = Extract<Item, { str: string }>;

/** Where letters stand, seen in the direction in which they are read. */
interface Place {
  readonly text: string;
  readonly direction: number;
  readonly start: number;
  readonly end: number;
  readonly baseline: number;
  readonly height: number;
}

/** What belongs together in a line. */
interface Piece {
  text: string;
  readonly start: Place;
  end: Place;
}

/** In a plan as wide as a wall, no more blanks are needed than this. */
const MAX_COLUMN = 250;

/**
 * The texts of a page in lines. Where a cell of a table is empty nothing is written, so that only the places of the others
 * tell which columns they belong to: they keep them.
 */
export function linesOfPage(items: readonly Item[]): string {
  const lines: Piece[][] = [[]];
  const edges = new Map<number, number>();
  let [width, letters, gap] = [0, 0, ''];
  const endLine = () => {
    lines.push([]);
    gap = '';
  };
  for (const item of items) {
    if (!('str' in item)) continue;
    const place = item.str.trim() ? placeOf(item) : undefined;
    if (place && isOnNext(lines.at(-1) ?? [], place)) endLine();
    const line = lines.at(-1) ?? [];
    const last = line.at(-1);
    if (place) {
      const toLeft = last && gapToLeft(last, place);
      if (!last || gap === '\t' || isElsewhere(last.end, place, toLeft))
        line.push({ text: item.str, start: place, end: place });
      else if (!isAgain(last.end, place)) {
        if ((toLeft ?? 0) > place.height / 10) gap ||= ' ';
        last.text += (gap || jointOf(last.end.text.slice(-1), item.str, shiftOf(last.end, place))) + item.str;
        last.end = place;
      }
      edges.set(place.direction, Math.min(place.start, edges.get(place.direction) ?? place.start));
      width += item.width;
      letters += item.str.length;
      gap = '';
    } else if (last && item.width > last.end.height) gap = '\t';
    else gap ||= item.str;
    if (item.hasEOL) endLine();
  }
  const columnOf = ({ direction, start }: Place) =>
    Math.min(Math.round(((start - (edges.get(direction) ?? 0)) * letters) / width), MAX_COLUMN);
  return lines
    .map((line) => drawn(line, columnOf))
    .join('\n')
    .trimEnd();
}

function drawn(line: readonly Piece[], columnOf: (place: Place) => number): string {
  const isText = line.length === 1 && /\p{L}{2}/u.test(line[0]?.text ?? ''); // and no figure below others
  const isMixed = line.some(({ text, start }) => start.direction !== line[0]?.start.direction || isRightToLeft(text));
  const pieces = isMixed ? line : line.toSorted((one, other) => one.start.start - other.start.start);
  return pieces.reduce((text, piece) => {
    const column = isText ? 0 : columnOf(piece.start);
    return text.padEnd(Math.max(column, text ? text.length + 2 : 0)) + piece.text;
  }, '');
}

function placeOf({ str: text, transform: [a, b, , , x, y], width, height }: Letters): Place {
  const size = Math.hypot(a, b) || 1;
  const direction = Math.round(Math.atan2(b, a));
  const start = (a * x + b * y) / size;
  return { text, direction, height, start, end: start + width, baseline: (a * y - b * x) / size };
}

/** Thick letters are often printed twice. */
const isAgain = (before: Place, after: Place): boolean =>
  after.text === before.text &&
  Math.hypot(after.start - before.start, after.baseline - before.baseline) < before.height / 8;

/** Arabic and Hebrew go on to the left, also behind a number. Undefined for letters that don't. */
const gapToLeft = ({ start, end }: Piece, after: Place): number | undefined =>
  after.start < end.start && [start, end, after].some(({ text }) => isRightToLeft(text))
    ? end.start - after.end
    : undefined;

/** Some programs print the cells of a row in any order. */
const isElsewhere = (before: Place, after: Place, gap = after.start - before.end): boolean =>
  !isAgain(before, after) && Math.abs(gap) > 2 * before.height;

/**
 * Whether it stands above or below the line, whose end nobody has marked: among the values of a form that were filled in,
 * in scans, and where columns were printed together.
 */
function isOnNext([first, ...others]: readonly Piece[], after: Place): boolean {
  if (!first) return false;
  const { end: last } = others.at(-1) ?? first;
  const gap = after.start - last.end;
  const isJoined = gap >= 0 && gap < last.height; // tall brackets of a formula stand higher than what they hold
  const isBelowFirst = first.start.start < after.end && after.start < first.end.end && isOff(first.start, after, 0.5);
  return isOff(last, after, isJoined ? 2 : 1) || (isBelowFirst && isElsewhere(last, after));
}

const isOff = (before: Place, after: Place, heights: number): boolean =>
  after.direction === before.direction &&
  Math.abs(after.baseline - before.baseline) > heights * Math.max(before.height, after.height);

/** Raised digits are smaller, and don't belong to the number before them. */
function shiftOf(before: Place, after: Place): string {
  const rise = after.baseline - before.baseline;
  if (Math.abs(rise) < before.height / 10) return '';
  return rise > 0 && after.height < before.height ? '^' : ' ';
}

interface Annotation {
  readonly subtype?: string;
  readonly fieldName?: string;
  readonly alternativeText?: string;
  readonly fieldValue?: unknown;
  readonly contentsObj?: { readonly str: string };
}

/** What people have filled into a form, or written on a page that was complete. */
export function entriesOf(annotations: readonly Annotation[]): string[] {
  const entries = annotations.map(({ subtype, fieldName, alternativeText, fieldValue, contentsObj }) => {
    if (subtype === 'Link' || subtype === 'Popup') return ''; // they repeat what stands elsewhere
    if (subtype !== 'Widget') return contentsObj?.str ? `[note] ${contentsObj.str}` : '';
    const value = [fieldValue ?? ''].flat().join(', ');
    return value && `[field] ${alternativeText || fieldName}: ${value}`;
  });
  return [...new Set(entries)].filter((entry) => entry !== ''); // a choice has a field for each of its answers
}
