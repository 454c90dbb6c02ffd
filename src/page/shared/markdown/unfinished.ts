/** What may yet become a heading, a list, a box to tick, a rule or code, behind the marks of a quote. */
const beginning = /^(?:[-+*_=#`~:\s]+(?:\[[ x]?\]?\s*)?|\d+[.)]?\s*|(?:```|~~~).*)?$/i;

/**
 * The last part of a text that is still being written, so that it looks now as it will when it is finished: what may
 * become anything waits, and what has been opened is closed.
 */
export function finishBlock(block: string): string {
  const cut = block.lastIndexOf('\n') + 1;
  const before = block.slice(0, cut);
  const line = block.slice(cut);
  if (isInFence(before)) return /^\s*[`~]+$/.test(line) ? before : block;
  if (/^\s*\|/.test(line) || isTableHead(before)) return withoutTableHead(before);
  if (beginning.test(line.replace(/^[\s>]+/, ''))) return before;
  return before + closeMarks(line);
}

function isInFence(text: string): boolean {
  let open = '';
  for (const [, marks = '', rest = ''] of text.matchAll(/^[ \t]*(`{3,}|~{3,})(.*)$/gm)) {
    if (!open) open = marks;
    else if (marks.startsWith(open) && !rest.trim()) open = '';
  }
  return open !== '';
}

/** Whether the text ends with the first line of a table, which is no table before its second line. */
function isTableHead(text: string): boolean {
  const [before = '', last = ''] = ['', ...text.split('\n')].slice(-3);
  return /^\s*\|/.test(last) && !/^\s*\|/.test(before);
}

const withoutTableHead = (text: string): string =>
  isTableHead(text) ? text.slice(0, text.lastIndexOf('\n', text.length - 2) + 1) : text;

/** Closes the code, the link and the emphasis that the line has opened. */
function closeMarks(line: string): string {
  const hidden = line.replace(/\\.|(`+)[^`].*?(?<!`)\1(?!`)/g, (span) => 'x'.repeat(span.length)); // finished code
  const start = hidden.indexOf('`');
  const code = /(`+)(.*?)`*$/.exec(start < 0 ? '' : line.slice(start));
  const text = start < 0 ? line : line.slice(0, start);
  const marks = openEmphasis(hidden.slice(0, text.length)).join('');
  if (code?.[2]) return text + code[1] + code[2] + code[1] + marks;

  const words = text
    .replace(/!\[[^\]]*(?:\](?:\([^)]*)?)?$|(?<!\S)!$/, '')
    .replace(/\[([^\]]*)(?:\](?:\([^)]*)?)?$/, '$1')
    .replace(/(?<![\\*_~])[*_~]+$/, '');
  return marks ? words.trimEnd() + marks : words;
}

/** The marks that are open at the end of the line, the innermost first. */
function openEmphasis(line: string): string[] {
  const open: string[] = [];
  for (const { 0: mark, index } of line.replace(/(?<![*_~])[*_~]+$/, '').matchAll(/\*\*|\*|~~|(?<!\w)__?|__?(?!\w)/g)) {
    const isBefore = /\S/.test(line[index + mark.length] ?? ' ');
    if (open[0] === mark && /\S/.test(line[index - 1] ?? ' ')) open.shift();
    else if (isBefore) open.unshift(mark);
  }
  return open;
}
