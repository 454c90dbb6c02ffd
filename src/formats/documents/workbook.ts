import { STRUCK } from '../struck-text.js';
import { numberFormat, plainNumber, type Shown } from './number-formats.js';
import { isOn, Runs } from './runs.js';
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
  /** The `texts` as they stand in cells that are struck out. */
  readonly struckTexts: () => readonly string[];
  readonly styles: readonly Style[];
  readonly startsIn1904: boolean;
}

/** How a cell shows what it holds. */
interface Style {
  readonly isStruck: boolean;
  readonly format: Shown;
}

/** All sheets in their order, with numbers for rows and letters for columns. Columns without a value are left out. */
export function workbookText(parts: ReadonlyMap<string, string>): string {
  const byName = new Map(Array.from(parts, ([name, xml]) => [name.toLowerCase(), xml]));
  const partOf = (name: string) => byName.get(name.toLowerCase()) ?? ''; // some programs write it in other letters
  const workbook = partOf('xl/workbook.xml');
  let struckTexts: readonly string[] | undefined;
  const shared = {
    texts: textsOf(partOf('xl/sharedStrings.xml')),
    struckTexts: () => {
      struckTexts ??= textsOf(partOf('xl/sharedStrings.xml'), true);
      return struckTexts;
    },
    styles: stylesOf(partOf('xl/styles.xml')),
    startsIn1904: /<(\w+:)?workbookPr\b[^>]*\sdate1904="(1|true)"/.test(workbook),
  };
  const sheets = sheetsOf(workbook, targetsOf(partOf('xl/_rels/workbook.xml.rels'), 'xl'));
  return sheets
    .map(({ name, isHidden, part }) => {
      const title = `Sheet "${name}"${isHidden ? ' (hidden)' : ''}`;
      return `${title}\n${sheetText(partOf(part), shared) || '(empty)'}`;
    })
    .join('\n\n');
}

const sheetsOf = (workbook: string, targets: ReadonlyMap<string, string>): Sheet[] =>
  Array.from(tagsOf(workbook)).flatMap((tag) => {
    const part = targets.get(attributeOf(tag, '(?:\\w+:)?id') ?? '');
    if (tag.name !== 'sheet' || tag.kind === 'end' || part === undefined) return [];
    return { name: attributeOf(tag, 'name') ?? '', isHidden: /hidden/i.test(attributeOf(tag, 'state') ?? ''), part };
  });

/** The texts that cells share. Each may be made of several runs. What only says how Japanese is read aloud is none of it. */
function textsOf(xml: string, isStruck = false): string[] {
  const texts: string[] = [];
  const runs = new Runs(undefined, isStruck);
  let isReading = false;
  for (const tag of tagsOf(xml)) {
    const { name, kind, text } = tag;
    const closing = runs.hear(tag);
    if (closing) texts.push(texts.pop() + closing);
    if (name === 'si' && kind !== 'end') texts.push('');
    if (name === 'rPh') isReading = kind === 'start';
    if (name === 't' && kind === 'start' && !isReading) texts.push(texts.pop() + runs.joined(written(text)));
  }
  return texts;
}

/** In workbooks, characters that XML does not take, or changes, have marks of their own: the end of a line is "_x000D_". */
const written = (text: string): string =>
  decoded(text).replace(/_x([\dA-F]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));

function stylesOf(xml: string): Style[] {
  const own = new Map<string, string>();
  const struckFonts: boolean[] = [];
  const styles: Style[] = [];
  let isCellStyle = false;
  for (const tag of tagsOf(xml)) {
    const { name, kind } = tag;
    if (name === 'numFmt') own.set(attributeOf(tag, 'numFmtId') ?? '', attributeOf(tag, 'formatCode') ?? '');
    if (name === 'cellXfs') isCellStyle = kind === 'start';
    if (kind === 'end') continue;
    if (name === 'font') struckFonts.push(false);
    if (name === 'strike') struckFonts.splice(-1, 1, isOn(tag));
    if (name !== 'xf' || !isCellStyle) continue;
    const id = attributeOf(tag, 'numFmtId') ?? '0';
    const isStruck = struckFonts[Number(attributeOf(tag, 'fontId') ?? 0)] ?? false;
    styles.push({ isStruck, format: numberFormat(Number(id), own.get(id)) });
  }
  return styles;
}

interface Row {
  readonly number: string;
  readonly cells: Map<number, string>;
}

function sheetText(xml: string, shared: Shared): string {
  const rows: Row[] = [];
  const hidden: { first: number; last: number }[] = [];
  let column = 0;
  let cell: { tag: Tag; value: string; formula: string } | undefined;
  for (const tag of tagsOf(xml)) {
    const { name, kind, text } = tag;
    if (name === 'col' && isHidden(tag)) {
      hidden.push({ first: Number(attributeOf(tag, 'min')), last: Number(attributeOf(tag, 'max')) });
    } else if (name === 'row' && kind !== 'end') {
      const number = attributeOf(tag, 'r') ?? String(rows.length + 1);
      rows.push({ number: isHidden(tag) ? `${number} (hidden)` : number, cells: new Map() });
      column = 0;
    } else if (name === 'c' && kind !== 'end') {
      column = columnOf(tag) ?? column + 1;
      cell = kind === 'start' ? { tag, value: '', formula: '' } : undefined;
    } else if (cell && kind === 'start' && (name === 'v' || name === 't')) cell.value += written(text);
    else if (cell && kind !== 'end' && name === 'f')
      cell.formula = `=${decoded(text) || '…'}`; // others share the one above
    else if (cell && name === 'c') {
      const shown = (cell.value && shownValue(cell.tag, cell.value, shared)) || cell.formula;
      if (shown) rows.at(-1)?.cells.set(column, shown.replace(/\s+/g, ' '));
      cell = undefined;
    }
  }
  const titleOf = (column: number) =>
    lettersOf(column) + (hidden.some(({ first, last }) => first <= column && column <= last) ? ' (hidden)' : '');
  return drawn(
    rows.filter(({ cells }) => cells.size > 0),
    titleOf,
  );
}

const isHidden = ({ attributes }: Tag): boolean => /\shidden=["'](?:1|true)["']/.test(attributes);

function drawn(rows: readonly Row[], titleOf: (column: number) => string): string {
  if (rows.length === 0) return '';
  const columns = [...new Set(rows.flatMap(({ cells }) => [...cells.keys()]))].sort((one, other) => one - other);
  let text = ['', ...columns.map(titleOf)].join('\t');
  for (const { number, cells } of rows) {
    text += `\n${[number, ...columns.map((column) => cells.get(column) ?? '')].join('\t').trimEnd()}`;
    if (text.length > MAX_CHARS) throw new Error('This workbook is too large to be read. Save the sheet as CSV.');
  }
  return text;
}

function shownValue(tag: Tag, value: string, { texts, struckTexts, styles, startsIn1904 }: Shared): string {
  const type = attributeOf(tag, 't') ?? 'n';
  const { isStruck, format = plainNumber } = styles[Number(attributeOf(tag, 's') ?? 0)] ?? {};
  if (type === 's') return (isStruck ? struckTexts() : texts)[Number(value)] ?? '';
  let text = value;
  if (type === 'b') text = value === '1' ? 'TRUE' : 'FALSE';
  if (type === 'n') text = format(Number(value), startsIn1904);
  return isStruck && text ? STRUCK + text + STRUCK : text;
}

/** "B7" stands in column 2. */
const columnOf = (tag: Tag): number | undefined =>
  attributeOf(tag, 'r')
    ?.match(/^[A-Z]+/)?.[0]
    .split('')
    .reduce((column, letter) => 26 * column + letter.charCodeAt(0) - 64, 0);

const lettersOf = (column: number): string =>
  column === 0 ? '' : lettersOf(Math.floor((column - 1) / 26)) + String.fromCharCode(65 + ((column - 1) % 26));
