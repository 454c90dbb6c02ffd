/** Blank lines are no records. A quote that is never closed takes in the rest of the text. */
export function parseCsvRecords(text: string): { records: string[][]; unclosedQuote: boolean } {
  const records: string[][] = [];
  let record: string[] = [];
  let field = '';
  let hasContent = false;
  let isQuoted = false;
  const endRecord = () => {
    record.push(field);
    if (hasContent || field.trim() !== '') records.push(record);
    record = [];
    field = '';
    hasContent = false;
  };

  let taken = 0;
  for (let at = 0; at < text.length; at++) {
    const character = text[at];
    const isMark = character === '"' || (!isQuoted && (character === ',' || character === '\n' || character === '\r'));
    if (!isMark) continue;
    field += text.slice(taken, at);
    taken = at + 1;
    if (isQuoted && text[taken] === '"') {
      at++; // doubled: the second one is text
    } else if (character === '"') {
      isQuoted = !isQuoted;
      hasContent = true;
    } else if (character === ',') {
      record.push(field);
      field = '';
      hasContent = true;
    } else endRecord();
  }
  field += text.slice(taken);
  endRecord();
  return { records, unclosedQuote: isQuoted };
}
