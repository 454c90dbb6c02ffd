import type { ListNumbers } from './list-numbers.js';
import { type Looks, Runs } from './runs.js';
import { Signs } from './signs.js';
import { attributeOf, decoded, type Tag, tagsOf } from './xml.js';

/**
 * Tags around what does not count: the same text for old programs or as it is read aloud, numbers of slides, what has
 * moved elsewhere, and how text looked before a change.
 */
const ignored = new Set(['Fallback', 'rt', 'fld', 'moveFrom', 'rPrChange', 'pPrChange']);

/** More are not possible in Word. */
const MAX_COLUMNS = 63;
const countOf = (tag: Tag): number => Math.min(Number(attributeOf(tag, '\\w+:val')) || 0, MAX_COLUMNS);

/** What a part of a Word document or a deck says: paragraphs and rows of tables on lines of their own. */
export function paragraphsOf(xml: string, numbers?: ListNumbers, looks?: Looks): string {
  const lines: string[] = [];
  const runs = new Runs(looks);
  const signs = new Signs();
  /** How many columns are complete, for each table that is open: there are tables within cells. */
  const columns: number[] = [];
  let span = 1;
  let row = ''; // the cells that are complete
  let line = '';
  let passedOver = 0;
  const endLine = () => {
    lines.push((row + line).trimEnd());
    row = line = '';
  };
  const endColumns = (count: number) => {
    columns.push(Math.min((columns.pop() ?? 0) + count, MAX_COLUMNS));
    row += line.trimEnd() + '\t'.repeat(count);
    line = '';
  };
  for (const tag of tagsOf(xml)) {
    const { name, kind, attributes, text } = tag;
    if (ignored.has(name) && kind !== 'empty') passedOver += kind === 'start' ? 1 : -1;
    if (passedOver > 0) continue;
    line += runs.hear(tag) + (numbers?.hear(tag) ?? '') + signs.hear(tag);
    if (kind !== 'end') {
      if (name === 't') line += runs.joined(decoded(text));
      if (name === 'tab' && !attributes.trim()) line += '\t'; // with attributes it is a place to which tabs lead
      if (name === 'br' || name === 'cr') line += columns.length > 0 ? ' ' : '\n';
      if (name === 'gridBefore') endColumns(countOf(tag));
      if (name === 'gridSpan') span = countOf(tag);
      if (name === 'tc') span = 1;
      if (name === 'txbxContent' && columns.length > 0) line += ' ';
      else if ((name === 'txbxContent' || name === 'tbl') && (row + line).trim()) endLine();
      if (name === 'tr') columns.push(0);
      continue;
    }
    if (name === 'tc') endColumns(span);
    else if (name === 'tr') {
      columns.pop();
      endLine();
    } else if (name === 'tbl') row = '\t'.repeat(columns.at(-1) ?? 0);
    else if (name === 'p') {
      if (columns.length > 0) line += ' ';
      else endLine();
    }
  }
  endLine();
  return lines.join('\n').trim();
}
