import { visualWidth } from '../../contracts/reports/diagnostics/warnings.js';

/** The width of a bold letter, and of what stands beside the text of a cell. */
const LETTER_WIDTH = 140;
const CELL_MARGINS = 230;
const MIN_SCALE = 0.64;

/** Each column has room for its longest word. Longer texts get more of the rest; without a rest, letters are smaller. */
export function columnsOf(
  rows: readonly (readonly string[])[],
  textWidth: number,
): { columnWidths: number[]; scale: number } {
  const longest = (column: number, parts: (text: string) => string[]) =>
    Math.max(...rows.flatMap((row) => parts(row[column] ?? '').map(visualWidth)));
  const columns = (rows[0] ?? []).map((_, column) => ({
    word: within(3, longest(column, wordsOf), 14) * LETTER_WIDTH,
    share: within(8, longest(column, whole), 40),
  }));
  const room = textWidth - CELL_MARGINS * columns.length;
  const words = columns.reduce((sum, { word }) => sum + word, 0);
  const shares = columns.reduce((sum, { share }) => sum + share, 0);
  const scale = Math.min(1, room / words);
  const rest = room - words * scale;
  const columnWidths = columns.map(({ word, share }) =>
    Math.floor(CELL_MARGINS + word * scale + (rest * share) / shares),
  );
  return { columnWidths, scale: Math.max(scale, MIN_SCALE) };
}

/** More lines than a text fills in its column, rather than fewer. */
export function linesOf(text: string, columnWidth: number): number {
  const lines = (part: string) => Math.ceil((visualWidth(part) * LETTER_WIDTH) / (columnWidth - CELL_MARGINS));
  return text.split(/\r\n|\r|\n/).reduce((sum, part) => sum + Math.max(1, lines(part)), 0);
}

/** What Word keeps on one line. Chinese and Japanese may break before each sign. */
const wordsOf = (text: string): string[] =>
  text.split(/\s+|(?<=-)|(?=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])/u);

const whole = (text: string): string[] => [text];
const within = (least: number, value: number, most: number): number => Math.min(Math.max(value, least), most);
