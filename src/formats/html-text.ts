import sanitize from 'sanitize-html';
import { STRUCK } from './struck-text.js';
import { TableColumns } from './table-columns.js';

const elements = (names: string): ReadonlySet<string> => new Set(names.split(' '));
const paragraphs = elements('blockquote dl figure form h1 h2 h3 h4 h5 h6 hr ol p pre table ul');
const rows = elements('table tbody tfoot thead tr');
const parts = elements('tbody tfoot thead');
const lines = elements(
  'address article aside caption center dd details dialog div dt fieldset figcaption footer header legend li main nav section summary tbody tfoot thead tr',
);
/** People see these apart from the digits beside them: raised cents, and prices that were struck out. */
const shifted = elements('del ins s strike sub sup');
const struckOut = elements('del s strike');
const strikesOut = /line-through/i;
/** Whatever opens or closes is looked for among all that is open. */
const MAX_DEPTH = 5_000;
const showsBlanks = /white-space:\s*(?:pre|break)/i;
const entities: Readonly<Record<string, string>> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' };

/** Text that was written for a page, as it is read there. */
const unescaped = (text: string): string =>
  text.replace(/&(?:lt|gt|quot|amp);/g, (entity) => entities[entity] ?? entity);

/** Hears of a page from its beginning to its end. Every element that opens is closed, whatever the page says. */
export interface PageReader {
  open(element: string, attributes?: Readonly<Record<string, string>>): void;
  close(element: string): void;
  write(words: string, element?: string): void;
}

export function readPage(html: string, reader: PageReader): void {
  const tooDeep = new Error('No page that is meant to be read stands so deep in itself.');
  let depth = 0;
  try {
    sanitize(html.replace(/\r\n?/g, '\n'), {
      allowedTags: [],
      nonTextTags: ['script', 'style', 'textarea', 'option', 'noscript', 'template', 'svg', 'title'],
      onOpenTag(element, attributes) {
        if (++depth > MAX_DEPTH) throw tooDeep;
        reader.open(element, attributes);
      },
      onCloseTag(element) {
        depth--;
        reader.close(element);
      },
      textFilter(words, element) {
        reader.write(unescaped(words), element);
        return '';
      },
    });
  } catch (error) {
    if (error !== tooDeep) throw error;
    reader.write(' [The rest of this page cannot be read.]');
  }
}

/** Writes down what people read on a page. Tabs stand between the cells of a row, also around empty ones: each keeps its column. */
export class PageText implements PageReader {
  readonly #pieces: string[] = [];
  #last = '';
  // What has come since the last words, and will stand before the next ones.
  #breaks = 1;
  #tabs = 0;
  #blanks = '';
  #joint = '';
  #isInRow = false;
  /** Of the cell that began last. */
  #column = 0;
  /** Of the tables that are open: pages lay themselves out with tables in tables. */
  readonly #tables = [new TableColumns()];
  /** The words of a cell begin in its row, in however many blocks they stand. */
  #isCellEmpty = false;
  #depth = 0;
  /** Of the element whose blanks and lines are shown as they are written. */
  #exactDepth = 0;
  /** Of the element in which all is struck out. */
  #struckDepth = 0;
  #isMarked = false;

  get length(): number {
    return this.#pieces.length;
  }

  open(element: string, attributes: Readonly<Record<string, string>> = {}): void {
    const { style = '' } = attributes;
    this.#depth++;
    if (element === 'br') this.beginLine(Math.min(this.#breaks + 1, 2));
    if (element === 'td' || element === 'th') this.#beginCell(attributes);
    this.#border(element);
    if (element === 'table') this.#tables.push(new TableColumns());
    if (element === 'tr') this.#beginRow();
    if (parts.has(element)) this.#tables.at(-1)?.beginPart();
    if (element === 'sup') this.#joint = '^'; // 10 to the sixth is not 106, nor are 19 dollars and 99 cents 1999
    if (this.#exactDepth === 0 && (element === 'pre' || showsBlanks.test(style))) this.#exactDepth = this.#depth;
    if (this.#struckDepth === 0 && (struckOut.has(element) || strikesOut.test(style))) this.#struckDepth = this.#depth;
  }

  close(element: string): void {
    const isCell = element === 'td' || element === 'th';
    if (isCell && this.#isInRow && !this.#isCellEmpty) this.#breaks = 0; // its last block ends with it
    if (this.#exactDepth === this.#depth) this.#exactDepth = 0;
    if (this.#struckDepth === this.#depth) {
      if (this.#isMarked) this.#pieces.push(STRUCK);
      this.#struckDepth = 0;
      this.#isMarked = false;
    }
    this.#depth--;
    this.#border(element);
    if (element === 'table') this.#tables.pop();
  }

  write(text: string): void {
    this.add(text, this.#struckDepth > 0 && !this.#isMarked ? STRUCK : '');
  }

  /** For what the page does not say itself, such as the sign before an entry: that is never struck out. */
  add(text: string, mark = ''): void {
    const words = text.trim();
    const start = text.length - text.trimStart().length;
    this.#blanks += text.slice(0, start);
    if (words === '') return;
    this.#isMarked ||= mark !== '';
    this.#pieces.push(this.#gapBefore(words) + mark + (this.#exactDepth > 0 ? words : words.replace(/\s+/g, ' ')));
    this.#last = words.slice(-1);
    this.#blanks = text.slice(start + words.length);
    this.#breaks = this.#tabs = 0;
    this.#joint = '';
    this.#isCellEmpty = false;
  }

  /** With 2, there is a blank line before it. */
  beginLine(breaks = 1): void {
    if (!this.#isCellEmpty) this.#breaks = Math.max(this.#breaks, breaks);
  }

  /** Forgets what was written since the text had this length. */
  cutTo(length: number): void {
    if (length < this.#pieces.length) this.#pieces.length = length;
  }

  text(start?: number, end?: number): string {
    return this.#pieces.slice(start, end).join('').replace(/^\n+/, '');
  }

  #border(element: string): void {
    if (rows.has(element)) {
      this.#isInRow = this.#isCellEmpty = false;
      this.#tabs = 0;
    }
    if (paragraphs.has(element)) this.beginLine(2);
    else if (lines.has(element)) this.beginLine(1);
    else if (shifted.has(element)) this.#joint = ' ';
  }

  #beginRow(): void {
    this.#tables.at(-1)?.beginRow();
    this.#isInRow = true;
    this.#column = 0;
  }

  #beginCell(attributes: Readonly<Record<string, string>>): void {
    const column = this.#tables.at(-1)?.place(attributes) ?? 0;
    if (this.#isInRow) this.#tabs += column - this.#column;
    this.#column = column;
    this.#isInRow = this.#isCellEmpty = true;
  }

  #gapBefore(words: string): string {
    const blanks = this.#exactDepth > 0 ? this.#blanks : this.#blanks && ' ';
    if (this.#breaks + this.#tabs > 0) {
      const indent = this.#exactDepth > 0 ? blanks.slice(blanks.lastIndexOf('\n') + 1) : '';
      return '\n'.repeat(this.#breaks) + '\t'.repeat(this.#tabs) + indent;
    }
    return blanks || (/\d/.test(this.#last) && /^\d/.test(words) ? this.#joint : '');
  }
}

/** What a page says, without its marks. */
export function textOfHtml(html: string): string {
  const page = new PageText();
  readPage(html, page);
  return page.text();
}
