import { isDateFormat, shownDate } from './cell-dates.js';
import { attributeOf, decoded, type Tag, tagsOf, targetsOf } from './xml.js';

const MAX_CHARS = 20_000_000;

interface Sheet {
  readonly name: string;
  readonly isHidden: boolean;
  readonly part: string;
}

/** What the cells of a workbook refer to. */
interface Shared {
  readonly texts: readonly string[];
  /** By the style of a cell. */
  readonly dates: readonly boolean[];
  readonly startsIn1904: boolean;
}

/** All sheets in their order, with numbers for rows and letters for columns. Columns without a value are left out. */
export function workbookText(parts: ReadonlyMap<string, string>): string {
  const workbook = parts.get('xl/workbook.xml') ?? '';
  const shared = {
    texts: textsOf(parts.get('xl/sharedStrings.xml') ?? ''),
    dates: datesOf(parts.get('xl/styles.xml') ?? ''),
    startsIn1904: /<(\w+:)?workbookPr\b[^>]*\sdate1904="(1|true)"/.test(workbook),
  };
  const sheets = sheetsOf(workbook, targetsOf(parts.get('xl/_rels/workbook.xml.rels'), 'xl'));
  return sheets
    .map(({ name, isHidden, part }) => {
      const title = `Sheet "${name}"${isHidden ? ' (hidden)' : ''}`;
      return `${title}\n${sheetText(parts.get(part) ?? '', shared) || '(empty)'}`;
    })
    .join('\n\n');
}

const sheetsOf = (workbook: string, targets: ReadonlyMap<string, string>): Sheet[] =>
  Array.from(tagsOf(workbook)).flatMap((tag) => {
    const part = targets.get(attributeOf(tag, '(?:\\w+:)?id') ?? '');
    if (tag.name !== 'sheet' || tag.kind === 'end' || part === undefined) return [];
    return { name: attributeOf(tag, 'name') ?? '', isHidden: /hidden/i.test(attributeOf(tag, 'state') ?? ''), part };
  });

/** Each may be made of several runs. What only says how Japanese is read aloud is none of it. */
function textsOf(xml: string): string[] {
  const texts: string[] = [];
  let isReading = false;
  for (const { name, kind, text } of tagsOf(xml)) {
    if (name === 'si' && kind !== 'end') texts.push('');
    if (name === 'rPh') isReading = kind === 'start';
    if (name === 't' && kind === 'start' && !isReading) texts.push(`${texts.pop()}${decoded(text)}`);
  }
  return texts;
}

function datesOf(styles: string): boolean[] {
  const own = new Map<string, string>();
  const dates: boolean[] = [];
  let isCellStyle = false;
  for (const tag of tagsOf(styles)) {
    if (tag.name === 'numFmt') own.set(attributeOf(tag, 'numFmtId') ?? '', attributeOf(tag, 'formatCode') ?? '');
    if (tag.name === 'cellXfs') isCellStyle = tag.kind === 'start';
    if (tag.name !== 'xf' || tag.kind === 'end' || !isCellStyle) continue;
    const id = attributeOf(tag, 'numFmtId') ?? '0';
    dates.push(isDateFormat(Number(id), own.get(id)));
  }
  return dates;
}

function sheetText(xml: string, shared: Shared): string {
  const rows: { number: string; cells: Map<number, string> }[] = [];
  let cell: { tag: Tag; value: string; formula: string } | undefined;
  for (const tag of tagsOf(xml)) {
    const { name, kind, text } = tag;
    if (name === 'row' && kind !== 'end') {
      rows.push({ number: attributeOf(tag, 'r') ?? String(rows.length + 1), cells: new Map() });
    } else if (name === 'c' && kind === 'start') cell = { tag, value: '', formula: '' };
    else if (cell && kind === 'start' && (name === 'v' || name === 't')) cell.value += decoded(text);
    else if (cell && kind === 'start' && name === 'f') cell.formula = `=${decoded(text)}`;
    else if (cell && name === 'c') {
      const cells = rows.at(-1)?.cells;
      const shown = (cell.value && shownValue(cell.tag, cell.value, shared)) || cell.formula;
      if (shown) cells?.set(columnOf(cell.tag) ?? cells.size + 1, shown.replace(/\s+/g, ' '));
      cell = undefined;
    }
  }
  return drawn(rows.filter(({ cells }) => cells.size > 0));
}

function drawn(rows: readonly { number: string; cells: ReadonlyMap<number, string> }[]): string {
  if (rows.length === 0) return '';
  const columns = [...new Set(rows.flatMap(({ cells }) => [...cells.keys()]))].sort((one, other) => one - other);
  let text = ['', ...columns.map(lettersOf)].join('\t');
  for (const { number, cells } of rows) {
    text += `\n${[number, ...columns.map((column) => cells.get(column) ?? '')].join('\t').trimEnd()}`;
    if (text.length > MAX_CHARS) throw new Error('This workbook is too large to be read. Save the sheet as CSV.');
  }
  return text;
}

function shownValue(tag: Tag, value: string, { texts, dates, startsIn1904 }: Shared): string {
  const type = attributeOf(tag, 't') ?? 'n';
  if (type === 's') return texts[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  if (type !== 'n') return value;
  const number = Number(value);
  if (dates[Number(attributeOf(tag, 's') ?? 0)]) return shownDate(startsIn1904 ? number + 1_462 : number);
  return String(Number(number.toPrecision(15))); // what comes behind them is not shown in a workbook either
}

/** "B7" stands in column 2. */
const columnOf = (tag: Tag): number | undefined =>
  attributeOf(tag, 'r')
    ?.match(/^[A-Z]+/)?.[0]
    .split('')
    .reduce((column, letter) => 26 * column + letter.charCodeAt(0) - 64, 0);

const lettersOf = (column: number): string =>
  column === 0 ? '' : lettersOf(Math.floor((column - 1) / 26)) + String.fromCharCode(65 + ((column - 1) % 26));
