import { hasRepeats } from '../../../contracts/identifiers.js';
import { ConnectorContractError } from '../../errors.js';

/** A record for each row behind the header. All values stay texts. */
export function csv(text: string): Record<string, string>[] {
  const [header, ...rows] = rowsOf(text);
  const isTable = header && !hasRepeats(header) && rows.every(({ length }) => length === header.length);
  if (!isTable) throw new ConnectorContractError(['response.csv:columns']);
  return rows.map((row) => Object.fromEntries(header.map((name, column) => [name, row[column] ?? ''])));
}

function rowsOf(text: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let field = '';
  let isQuoted = false;
  const endField = () => {
    row.push(field.replace(/\r$/, ''));
    field = '';
  };
  const endRow = () => {
    endField();
    rows.push(row);
    row = [];
  };

  const marks = /[",\n]/g;
  let start = 0;
  for (let found = marks.exec(text); found; found = marks.exec(text)) {
    const [mark] = found;
    field += text.slice(start, found.index);
    start = found.index + 1;
    if (mark === '"' && isQuoted && text[start] === '"') {
      field += '"';
      start++;
      marks.lastIndex = start;
    } else if (mark === '"') isQuoted = !isQuoted;
    else if (isQuoted) field += mark;
    else if (mark === ',') endField();
    else endRow();
  }
  field += text.slice(start);
  if (isQuoted) throw new ConnectorContractError(['response.csv:unclosed-quote']);
  if (field !== '' || row.length > 0) endRow();
  return rows;
}
