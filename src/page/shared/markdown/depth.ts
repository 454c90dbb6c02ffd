/** Deeper than anybody reads. Beyond it the parser takes seconds, then minutes, and ends in an error. */
const MAX_DEPTH = 100;

const container = /[ \t]+|>|(?:[-+*]|\d{1,9}[.)])(?=[ \t])/y;
const fence = /^(?:`{3,}|~{3,})/;
const inline = /`[^`]*`|\\.|[*~]+|_+|[[\]]/g;

/** Whether quotes, lists, emphasis or brackets lie too deep in each other to be drawn. Takes one look at each line. */
export function isTooDeep(text: string): boolean {
  const columns: number[] = []; // where the content of each open quote and list begins
  let openFence = '';
  let open = 0;
  for (const line of text.split('\n')) {
    const start = openContainers(line, columns);
    if (columns.length > MAX_DEPTH) return true;
    const content = line.slice(start).trimEnd();
    const marks = fence.exec(content)?.[0] ?? '';
    if (openFence) {
      if (marks.startsWith(openFence) && content === marks) openFence = '';
      continue;
    }
    openFence = marks;
    if (!content || content.startsWith('|') || /[^\s>]/.test(line.slice(0, start))) open = 0; // another paragraph
    if (marks || /^([*_])\1*$/.test(content)) continue;
    for (const { 0: mark, index } of content.matchAll(inline)) {
      open = Math.max(0, open + levels(mark, content[index - 1], content[index + mark.length]));
      if (open > MAX_DEPTH) return true;
    }
  }
  return false;
}

/** Notes the quotes and list items with which the line begins, and says where they end. */
function openContainers(line: string, columns: number[]): number {
  let column = 0;
  let end = 0;
  while (columns.length <= MAX_DEPTH) {
    container.lastIndex = end;
    const mark = container.exec(line)?.[0];
    if (!mark) break;
    end += mark.length;
    if (mark.trim()) {
      while ((columns.at(-1) ?? 0) > column) columns.pop();
      column += mark.length;
      columns.push(column);
    } else column += mark.replaceAll('\t', '    ').length;
  }
  return end;
}

const isBlank = (character = ' '): boolean => /\s/.test(character);
const isMark = (character = ' '): boolean => /[\p{P}\p{S}]/u.test(character);

/** How many levels a mark opens, or closes if it is negative. */
function levels(mark: string, before: string | undefined, after: string | undefined): number {
  if (mark === '[') return 1;
  if (mark === ']') return -1;
  if (/^[`\\]/.test(mark)) return 0;
  if (mark.startsWith('~') && mark.length > MAX_DEPTH) return mark.length; // tried from each of its tildes
  const opens = !isBlank(after) && (!isMark(after) || isBlank(before) || isMark(before));
  const closes = !isBlank(before) && (!isMark(before) || isBlank(after) || isMark(after));
  if (opens && closes && mark.length <= MAX_DEPTH) return mark.startsWith('_') ? 0 : -mark.length;
  return opens ? mark.length : -mark.length;
}
