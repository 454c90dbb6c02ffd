/**
 * Moves each line of text that would lie across the edge of a sheet to the next one. A frame is cut like a picture: the
 * printer knows nothing of its lines.
 */
export function keepLinesWhole(page: Document, sheetHeight: number): void {
  // A line that moves can bring another one to an edge: cells of a table stand in the middle of their row.
  for (let round = 0; round < 3 && moveLines(page, sheetHeight); round++);
}

/** Gives whether any had to move. */
function moveLines(page: Document, sheetHeight: number): boolean {
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  let hasMoved = false;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const line = linesOf(text).find(({ top, bottom }) => edgeBefore(bottom, sheetHeight) > top + 1);
    if (!line || line.height >= sheetHeight) continue;
    const space = page.createElement('span');
    space.style.cssText = `display: block; height: ${edgeBefore(line.bottom, sheetHeight) - line.top}px`;
    text.splitText(startOf(text, line)).before(space); // what follows is the next text
    hasMoved = true;
  }
  return hasMoved;
}

const edgeBefore = (bottom: number, sheetHeight: number): number =>
  Math.floor((bottom - 1) / sheetHeight) * sheetHeight;

function linesOf(text: Text, length = text.length): DOMRect[] {
  const range = text.ownerDocument.createRange();
  range.setStart(text, 0);
  range.setEnd(text, length);
  return [...range.getClientRects()];
}

/** How many characters of the text stand before the line. */
function startOf(text: Text, { top }: DOMRect): number {
  let [before, reaching] = [0, text.length];
  while (reaching - before > 1) {
    const middle = (before + reaching) >> 1;
    if (linesOf(text, middle).some((line) => line.top >= top && line.width > 0)) reaching = middle;
    else before = middle;
  }
  return before;
}
