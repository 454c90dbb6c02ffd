import { decoded, tagsOf } from './xml.js';

/** The same once more for old programs, and numbers of slides. */
const ignored = new Set(['Fallback', 'fld']);

/** What a part of a Word document or a deck says: paragraphs and rows of tables on lines of their own. */
export function paragraphsOf(xml: string): string {
  const lines: string[] = [];
  let row = ''; // the cells that are complete
  let line = '';
  let cells = 0;
  let passedOver = 0;
  const endLine = () => {
    lines.push((row + line).trimEnd());
    row = line = '';
  };
  for (const { name, kind, attributes, text } of tagsOf(xml)) {
    if (ignored.has(name) && kind !== 'empty') passedOver += kind === 'start' ? 1 : -1;
    if (passedOver > 0) continue;
    if (kind !== 'end') {
      if (name === 't') line += decoded(text);
      if (name === 'tab' && !attributes.trim()) line += '\t'; // with attributes it is a place to which tabs lead
      if (name === 'br' || name === 'cr') line += cells > 0 ? ' ' : '\n';
      if (name === 'tc' && kind === 'start') cells++;
      continue;
    }
    if (name === 'tc') {
      cells--;
      row += `${line.trimEnd()}\t`;
      line = '';
    } else if (name === 'p' || name === 'tr') {
      if (cells > 0) line += ' ';
      else endLine();
    }
  }
  endLine();
  return lines.join('\n').trim();
}
