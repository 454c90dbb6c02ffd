import { type PageReader, PageText, readPage, textOfHtml } from '../../../formats/html-text.js';

const beginOfPage = /^\ufeff?\s*(?:<\?[^>]*>\s*)?(?:<!--[\s\S]*?-->\s*)?<(?:!doctype html|html)\b/i;
const title = /<title\b[^<>]*>([^<]*)/i;
const marks: Readonly<Record<string, string>> = { h1: '#', h2: '##', h3: '###', h4: '####', li: '-' };
/** Elements that lead elsewhere, or belong to the screen. Only what has the title of the page is a part of it. */
const surroundings: ReadonlySet<string> = new Set(['nav', 'header', 'footer', 'aside', 'button']);
/** The sign by which a heading links to itself. */
const anchor = /^\s*[#¶§]\s*$/;

/** What a web page says, with its headings and examples as Markdown has them; undefined for every other text. */
export function markdownOfPage(html: string): string | undefined {
  if (!beginOfPage.test(html)) return undefined;
  const page = new Manual();
  readPage(html, page);
  return page.isTitled ? page.text : `# ${textOfHtml(title.exec(html)?.[1] ?? '')}\n\n${page.text}`;
}

class Manual implements PageReader {
  readonly #text = new PageText();
  #mark = '';
  readonly #titles: number[] = [];
  /** Where the surroundings begin that are open. */
  readonly #begins: number[] = [];
  /** The first element that says which part of the page counts, and the place of that part. */
  #content?: { readonly element: string; readonly start: number; end?: number };

  get isTitled(): boolean {
    const { start = 0, end = Number.POSITIVE_INFINITY } = this.#content ?? {};
    return this.#titles.some((place) => place >= start && place < end);
  }

  get text(): string {
    return this.#text.text(this.#content?.start, this.#content?.end);
  }

  open(element: string): void {
    this.#text.open(element);
    this.#mark = marks[element] ?? this.#mark;
    if (element === 'pre') this.#fence();
    if (element === 'h1') this.#begins.fill(Number.POSITIVE_INFINITY);
    const isContent = (element === 'main' || element === 'article') && this.#begins.length === 0;
    if (isContent) this.#content ??= { element, start: this.#text.length };
    if (surroundings.has(element)) this.#begins.push(this.#text.length);
  }

  close(element: string): void {
    if (element === 'pre') this.#fence();
    if (surroundings.has(element)) this.#leaveOut(this.#begins.pop() ?? 0);
    if (this.#content?.element === element) this.#content.end = this.#text.length;
    if (element in marks) this.#mark = '';
    this.#text.close(element);
  }

  write(words: string, element?: string): void {
    if (element === 'a' && anchor.test(words)) return;
    if (this.#mark && words.trim()) {
      if (/^##?$/.test(this.#mark)) this.#titles.push(this.#text.length);
      this.#text.add(`${this.#mark} `);
      this.#mark = '';
    }
    this.#text.write(words);
  }

  #leaveOut(begin: number): void {
    this.#text.cutTo(begin);
    while ((this.#titles.at(-1) ?? -1) >= begin) this.#titles.pop();
  }

  /** Writes a fence on a line of its own. */
  #fence(): void {
    this.#text.beginLine();
    this.#text.add('```');
    this.#text.beginLine();
  }
}
