import { hearPlace, type Level, type List, listsOf, type Place, settingOf, stylesOf } from './lists.js';
import type { Tag } from './xml.js';

/** Counts the clauses and lists of a Word document: people speak of clause 7.2, and that stands nowhere in its text. */
export class ListNumbers {
  readonly #lists: ReadonlyMap<string, List>;
  readonly #styles: ReadonlyMap<string, Place>;
  readonly #counts = new Map<readonly Level[], number[]>();
  #place: Place = {};

  constructor(numbering = '', styles = '') {
    this.#lists = listsOf(numbering);
    this.#styles = stylesOf(styles);
  }

  /** Hears the tags of the document. The last that a paragraph says of itself gives its number. */
  hear(tag: Tag): string {
    if (tag.name === 'pPr') {
      if (tag.kind === 'end') return this.#next();
      this.#place = {};
    } else if (tag.name === 'pStyle') this.#place.style = settingOf(tag);
    else if (tag.name === 'del') this.#place.isDeleted = true;
    else hearPlace(this.#place, tag);
    return '';
  }

  #next(): string {
    const { list: own, level: ownLevel, style = '', isDeleted } = this.#place;
    const usual = this.#placeOf(style);
    const list = this.#lists.get(own ?? usual.list ?? '');
    if (!list || isDeleted) return '';
    const { levels, restarts } = list;
    const linked = levels.findIndex((level) => level?.style === style);
    const at = ownLevel ?? usual.level ?? Math.max(linked, 0);
    const level = levels[at];
    if (!level) return '';
    const counts = (this.#counts.get(levels) ?? []).slice(0, at + 1);
    counts[at] = restarts.get(at) ?? (counts[at] ?? level.start - 1) + 1;
    restarts.delete(at);
    this.#counts.set(levels, counts);
    if (level.format === 'bullet') return '• ';
    const text = level.text.replace(/%(\d)/g, (_, place) => {
      const { start = 1, format = '' } = levels[place - 1] ?? {};
      return shownNumber(counts[place - 1] ?? start, level.isLegal ? 'decimal' : format);
    });
    return text && `${text} `;
  }

  /** Styles take over what those say that they are based on. */
  #placeOf(name: string, depth = 0): Place {
    const style = this.#styles.get(name);
    if (!style || depth > 20) return {};
    return { ...(style.style && this.#placeOf(style.style, depth + 1)), ...style };
  }
}

const romans = { m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 };

function shownNumber(number: number, format: string): string {
  const lower = format.replace('upper', 'lower');
  if (lower !== format) return shownNumber(number, lower).toUpperCase();
  if (number < 1 || number > 3_999) return String(number);
  if (format === 'lowerLetter') return String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));
  if (format === 'decimalZero') return String(number).padStart(2, '0');
  if (format !== 'lowerRoman') return format === 'none' ? '' : String(number);
  let rest = number;
  return Object.entries(romans).reduce((text, [sign, value]) => {
    const times = Math.floor(rest / value);
    rest %= value;
    return text + sign.repeat(times);
  }, '');
}
