interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Prepares a page in a frame for its print, in which it is cut wherever a sheet ends: the printer knows nothing of what
 * stands in a frame. Each line of text and each picture that would lie across an edge moves to the next sheet. Gives the
 * height of the page.
 */
export function layOnSheets(page: Document, sheet: Size): number {
  const { documentElement: root } = page;
  unfold(page);
  const scale = fitWidth(root, sheet);
  for (const { style, height } of page.images) {
    if (height * scale < sheet.height) continue;
    Object.assign(style, { maxHeight: `${sheet.height / scale - 2}px`, width: 'auto', objectFit: 'contain' });
  }
  const shortfall = ({ top, bottom, height }: DOMRect): number => {
    const edge = Math.floor((bottom - 1) / sheet.height) * sheet.height;
    return edge > top && height < sheet.height ? (edge - top) / scale + 1 : 0; // it is drawn on whole pixels
  };
  // What moves can bring something else to an edge: cells of a table stand in the middle of their row.
  for (let round = 0; round < 3 && moveAll(page, shortfall); round++);
  return Math.max(root.scrollHeight * scale, root.getBoundingClientRect().bottom);
}

/** Nothing on paper can be opened or scrolled. */
function unfold(page: Document): void {
  page.documentElement.style.overflow = 'hidden';
  for (const section of page.querySelectorAll('details')) {
    section.removeAttribute('name'); // of several with one name, only one is open
    section.open = true;
  }
  for (const element of page.querySelectorAll<HTMLElement>('body *')) {
    const isCut = element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight;
    if (!isCut || !/auto|scroll/.test(getComputedStyle(element).overflow)) continue;
    element.style.cssText += '; overflow: visible !important; height: auto !important; max-height: none !important';
  }
}

/** Shrinks a page that is wider than a sheet, and gives its scale. */
function fitWidth(root: HTMLElement, sheet: Size): number {
  const { style } = root;
  style.width = style.scale = ''; // of an earlier print
  const width = root.scrollWidth;
  if (width <= sheet.width) return 1;
  const scale = sheet.width / width;
  Object.assign(style, { width: `${width}px`, scale: `${scale}`, transformOrigin: '0 0' });
  return scale;
}

/** How far down something has to go, or 0. */
type Shortfall = (place: DOMRect) => number;

/** Gives whether anything had to move. */
function moveAll(page: Document, shortfall: Shortfall): boolean {
  const parts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  let hasMoved = false;
  while (parts.nextNode()) {
    const part = parts.currentNode;
    const isText = part.nodeType === Node.TEXT_NODE;
    if (isText ? moveLine(part as Text, shortfall) : movePicture(part as Element, shortfall)) hasMoved = true;
  }
  return hasMoved;
}

function movePicture(picture: Element, shortfall: Shortfall): boolean {
  if (!picture.matches('img, svg:not(svg svg)')) return false;
  const missing = shortfall(picture.getBoundingClientRect());
  if (missing === 0) return false;
  const { style } = picture as HTMLImageElement | SVGSVGElement;
  const margin = Number.parseFloat(getComputedStyle(picture).marginTop);
  style.setProperty('margin-top', `${margin + missing}px`, 'important');
  return true;
}

function moveLine(text: Text, shortfall: Shortfall): boolean {
  if (text.parentElement?.closest('svg')) return false;
  const line = linesOf(text).find((line) => shortfall(line) > 0);
  if (!line) return false;
  const space = text.ownerDocument.createElement('span');
  space.style.cssText = `display: block; height: ${shortfall(line)}px`;
  text.splitText(startOf(text, line)).before(space); // what follows is the next text
  return true;
}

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
