const listItem = /^(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
const fence = /^ {0,3}(?:(?:[-*+]|\d{1,9}[.)]) {1,3})?(`{3,}|~{3,})/;
const definition = /^ {0,3}\[[^\]\n]+\]:/m;

/** Cuts Markdown between its blocks. A part may hold several, but no block is ever cut. */
export function splitBlocks(text: string): string[] {
  if (definition.test(text)) return [text]; // a link or a note that is defined below is used above
  const parts: string[] = [];
  let start = 0;
  let openFence = '';
  let isInList = false;
  let isAfterBlank = false;
  for (let line = 0; line < text.length; ) {
    const end = text.indexOf('\n', line) + 1 || text.length;
    const content = text.slice(line, end);
    const marks = fence.exec(content)?.[1] ?? '';
    if (openFence) {
      if (marks.startsWith(openFence) && content.trim() === marks) openFence = '';
    } else {
      const isItem = listItem.test(content);
      if (isAfterBlank && /^\S/.test(content) && !(isItem && isInList)) {
        parts.push(text.slice(start, line));
        start = line;
        isInList = false;
      }
      isInList ||= isItem;
      openFence = marks;
    }
    isAfterBlank = !openFence && !content.trim();
    line = end;
  }
  if (start < text.length) parts.push(text.slice(start));
  return parts;
}
