import { MAX_BYTES, MAX_LINES } from './limits.js';

/** Beyond this, the lines behind the window are no longer counted. */
const COUNTED_BYTES = 256 * 1024 * 1024;
const LINE_FEED = 10;

/** Takes a text in pieces and keeps the lines from `first` on, as many as one call may show. */
export class TextWindow {
  private readonly last: number;
  private readonly kept: Uint8Array[] = [];
  private keptBytes = 0;
  private seenBytes = 0;
  private line = 1;
  private lineIsOpen = false;
  private isComplete = true;

  constructor(
    private readonly first: number,
    limit = MAX_LINES,
  ) {
    this.last = first + Math.min(limit, MAX_LINES) - 1;
  }

  /** False when nothing more is needed. */
  add(piece: Uint8Array): boolean {
    for (let start = 0; start < piece.length; ) {
      const end = piece.indexOf(LINE_FEED, start) + 1 || piece.length;
      if (this.line >= this.first && this.line <= this.last && this.keptBytes <= MAX_BYTES) {
        this.kept.push(piece.subarray(start, end));
        this.keptBytes += end - start;
      }
      this.lineIsOpen = piece[end - 1] !== LINE_FEED;
      if (!this.lineIsOpen) this.line += 1;
      start = end;
    }
    this.seenBytes += piece.length;
    this.isComplete = this.seenBytes < COUNTED_BYTES || this.line <= this.last;
    return this.isComplete;
  }

  /** The lines, and how to read on when there are more. Throws when the text ends before the window. */
  result(): string {
    const total = this.lineIsOpen ? this.line : this.line - 1;
    if (total === 0) return '[The file is empty.]';
    if (this.first > total) throw new Error(`The file has ${total} lines; there is no line ${this.first}.`);

    const bytes = Buffer.concat(this.kept);
    const wholeLines = bytes.length > MAX_BYTES ? bytes.lastIndexOf(LINE_FEED, MAX_BYTES - 1) + 1 : bytes.length;
    const { text, notices } = decode(bytes.subarray(0, wholeLines || MAX_BYTES));

    const lastShown = this.first + text.replace(/\n$/, '').split('\n').length - 1;
    if (wholeLines === 0) notices.push(`Line ${this.first} is too long: this is its beginning. Search it with grep.`);
    if (lastShown < total) {
      const count = this.isComplete ? total : `more than ${total}`;
      notices.push(`Lines ${this.first} to ${lastShown} of ${count}. Read on with offset ${lastShown + 1}.`);
    }
    const shown = text.replaceAll('\r\n', '\n');
    return notices.length > 0 ? `${shown.replace(/\n$/, '')}\n\n[${notices.join(' ')}]` : shown;
  }
}

/** What is not UTF-8 is shown as well as it can be, and said. */
function decode(bytes: Uint8Array): { text: string; notices: string[] } {
  const stream = { stream: true }; // holds back a character that a cut went through
  try {
    return { text: new TextDecoder('utf-8', { fatal: true }).decode(bytes, stream), notices: [] };
  } catch {
    const text = new TextDecoder().decode(bytes, stream);
    const hasOtherLetters = /[\u0080-\ufffc]/.test(text);
    if (hasOtherLetters) return { text, notices: ['Some characters are not UTF-8 and are shown as \ufffd.'] };
    const notices = ['The text is not UTF-8 and is shown as Latin-1.'];
    return { text: new TextDecoder('windows-1252').decode(bytes), notices };
  }
}
