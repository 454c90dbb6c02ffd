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
  fixHeights(page, sheet);
  unfold(page);
  const scale = fitWidth(root, sheet);
  for (const { style, height } of page.images) {
    if (height * scale < sheet.height) continue;
    Object.assign(style, { maxHeight: `${sheet.height / scale - 2}px`, width: 'auto', objectFit: 'contain' });
  }
  // What moves can bring something else to an edge: cells of a table stand in the middle of their row.
  for (let round = 0; round < 3 && moveAll(page, sheet.height, scale); round++);
  // This counts the root itself as if it had not been made smaller, but what reaches out of it as it is.
  const reach = root.scrollHeight > root.offsetHeight + 1 ? root.scrollHeight : 0;
  const height = Math.max(reach, root.getBoundingClientRect().bottom);
  const end = height - (height % sheet.height);
  const isNeeded = ({ place }: Piece) => place.bottom > end + 1;
  // The margins of a page that fills the window need no sheet of their own.
  const isBlank = end > 0 && height - end < sheet.height / 10 && !piecesOf(page, sheet.height).some(isNeeded);
  return isBlank ? end : height;
}

/** What is as high as the window is as high as a sheet. Left to the browser, it would be as high as the whole page. */
function fixHeights(page: Document, { width, height }: Size): void {
  const own = [...page.querySelectorAll<HTMLElement>('[style*="v"]')].map(({ style }) => style);
  for (const style of [...page.styleSheets].flatMap(stylesOf).concat(own)) {
    const inPixels = style.cssText.replace(
      windowLength,
      (_, share, isWidth) => `${(Number(share) * (isWidth ? width : height)) / 100}px`,
    );
    if (inPixels !== style.cssText) style.cssText = inPixels;
  }
  const { documentElement: root, body } = page;
  for (const side of ['height', 'min-height']) {
    const share = /^([\d.]+)%$/.exec(String(root.computedStyleMap().get(side)))?.[1];
    if (share) root.style.setProperty(side, `${(Number(share) * height) / 100}px`, 'important');
  }
  body.style.minHeight = '0'; // a short page with margins would push its last line to a second sheet
}

/** Lengths such as `100vh`, but not in the middle of a name or of an embedded picture. */
const windowLength = /(?<=[\s(,:*]-?)([\d.]+)(?:[dls]?vh|vmax|(vmin))\b/gi;

function stylesOf(rule: CSSStyleSheet | CSSRule): CSSStyleDeclaration[] {
  const own = 'style' in rule ? [rule.style as CSSStyleDeclaration] : [];
  const inner = 'cssRules' in rule ? [...(rule.cssRules as CSSRuleList)] : [];
  return [...own, ...inner.flatMap(stylesOf)];
}

/** Nothing on paper can be opened or scrolled. */
function unfold(page: Document): void {
  page.documentElement.style.overflow = 'hidden';
  for (const section of page.querySelectorAll('details')) {
    section.removeAttribute('name'); // of several with one name, only one is open
    section.open = true;
  }
  const unfolded: Element[] = [];
  // The inner ones first: what stands around them must not cut them off.
  for (const element of [...page.querySelectorAll<HTMLElement>('body, body *')].reverse()) {
    const isWide = element.scrollWidth > element.clientWidth;
    const isLong = element.scrollHeight > element.clientHeight;
    if (!isWide && !isLong) continue;
    const { overflowX, overflowY } = getComputedStyle(element);
    const isAround = unfolded.some((inner) => element.contains(inner));
    const isScrolled = (isWide && /auto|scroll/.test(overflowX)) || (isLong && /auto|scroll/.test(overflowY));
    if (!isAround && !isScrolled) continue;
    const across = isAround || overflowX !== 'hidden' ? 'visible' : 'clip'; // ornaments that nobody sees whole
    element.style.cssText += `; overflow: ${across} visible !important`;
    if (isLong) element.style.cssText += '; height: auto !important; max-height: none !important';
    unfolded.push(element);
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

/** A picture, a row of a table, or a line of a text. */
interface Piece {
  readonly part: Text | HTMLTableRowElement | HTMLElement | SVGElement;
  readonly place: DOMRect;
}

/**
 * Moves what lies across an edge, and gives whether there was anything. All is measured before the first change: after
 * each one, the browser would lay out a long table anew.
 */
function moveAll(page: Document, sheetHeight: number, scale: number): boolean {
  const moves: (() => void)[] = [];
  let moved = 0; // by what stands above
  let atEdge = { blocks: new Set<Element>(), bottom: Number.POSITIVE_INFINITY, missing: 0 };
  for (const { part, place } of piecesOf(page, sheetHeight).sort((one, other) => one.place.top - other.place.top)) {
    if (place.top >= atEdge.bottom) {
      moved += atEdge.missing;
      atEdge = { blocks: new Set(), bottom: Number.POSITIVE_INFINITY, missing: 0 };
    }
    const top = place.top + moved;
    const edge = Math.floor((top + place.height - 1) / sheetHeight) * sheetHeight;
    if (edge <= top || place.height >= sheetHeight) continue;
    const block = blockOf(part);
    if (atEdge.blocks.has(block)) continue; // the rest of a line that moves
    const missing = edge - top + scale; // it is drawn on whole pixels
    atEdge.blocks.add(block);
    atEdge.bottom = Math.min(atEdge.bottom, place.bottom);
    atEdge.missing = Math.max(atEdge.missing, missing);
    moves.push(moveOf(part, place, missing / scale));
  }
  for (const move of moves.reverse()) move(); // the last line of a text first, or the others would be elsewhere in it
  return moves.length > 0;
}

function piecesOf(page: Document, sheetHeight: number): Piece[] {
  const pieces: Piece[] = [];
  const rows = new Set<Element | null>(); // that stay whole, with all that stands in them
  const isInRow = (element: Element | null | undefined) => rows.has(element?.closest('tr') ?? null);
  for (const part of page.querySelectorAll('tr')) {
    const place = part.getBoundingClientRect();
    if (place.height < sheetHeight && !isInRow(part.parentElement)) pieces.push({ part, place });
    if (place.height < sheetHeight) rows.add(part);
  }
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const part = texts.currentNode as Text;
    if (isInRow(part.parentElement) || part.parentElement?.closest('svg')) continue;
    pieces.push(...linesOf(part).map((place) => ({ part, place })));
  }
  for (const part of page.querySelectorAll<HTMLElement | SVGElement>('img, svg:not(svg svg)')) {
    if (!isInRow(part)) pieces.push({ part, place: part.getBoundingClientRect() });
  }
  return pieces;
}

/** The block in which the lines of a text stand. */
function blockOf({ parentElement }: Node): Element {
  const isInline = parentElement?.parentElement && getComputedStyle(parentElement).display === 'inline';
  return isInline ? blockOf(parentElement) : (parentElement as Element);
}

function moveOf(part: Piece['part'], place: DOMRect, missing: number): () => void {
  if ('splitText' in part) return lineMove(part, place, missing);
  const [moved, side] = 'cells' in part ? [[...part.cells], 'padding-top'] : [[part], 'margin-top'];
  const lengths = moved.map((element) => Number.parseFloat(getComputedStyle(element).getPropertyValue(side)) + missing);
  return () => {
    for (const [index, { style }] of moved.entries()) style.setProperty(side, `${lengths[index]}px`, 'important');
  };
}

function lineMove(text: Text, line: DOMRect, missing: number): () => void {
  const start = startOf(text, line);
  return () => {
    const space = text.ownerDocument.createElement('span');
    space.style.cssText = `display: block; height: ${missing}px`;
    text.splitText(start).before(space);
  };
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
