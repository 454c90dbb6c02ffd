import { STRUCK } from '../struck-text.js';
import { attributeOf, type Tag, tagsOf } from './xml.js';

/** What stands between the digits of two pieces of text that look different. Without it, 10 to the sixth would be 106. */
export const jointOf = (end: string, text: string, joint: string): string =>
  /\d/.test(end) && /^[-−]?\d/.test(text) ? joint : '';

/** Tags behind which another text begins, or another sign stands between. */
const borders = new Set('br cr den noBreakHyphen p si sup sym tab tc txbxContent'.split(' '));

/** By the names of styles in Word, what they say of the text that has them, once for each kind of tag. */
export type Looks = ReadonlyMap<string, ReadonlyMap<string, Tag>>;

/** Programs that compare two contracts strike out by a style. */
export function looksOf(styles = ''): Looks {
  const found = new Map<string, Map<string, Tag>>();
  let look = new Map<string, Tag>();
  for (const tag of tagsOf(styles)) {
    if (tag.name === 'style' && tag.kind === 'start') {
      look = new Map();
      found.set(attributeOf(tag, '\\w+:styleId') ?? '', look);
    } else if (/^(?:d?strike|vanish)$/.test(tag.name)) look.set(tag.name, tag);
  }
  return found;
}

/** Hears all tags of an Office file, and keeps its texts apart as people see them. */
export class Runs {
  #joint = '';
  #last = '';
  /** The end of the text before. Asking a long line for its last letter takes long. */
  #end = '';
  #isHidden = false;
  /** The tag that has struck the text out. */
  #struckBy = '';
  /** Whether the text before was struck out, and nothing has closed it yet. */
  #isOpen = false;

  /** Where all is struck out, text that has a look of its own may still count. */
  constructor(
    private readonly looks: Looks = new Map(),
    private readonly isAllStruck = false,
  ) {}

  /** Gives what closes the text before. */
  hear(tag: Tag): string {
    const { name, kind } = tag;
    const isBorder = borders.has(name);
    if (isBorder) this.#end = '';
    if (name === 'r' || name === 'si') {
      this.#joint = '';
      this.#isHidden = false;
      this.#struckBy = this.isAllStruck ? 'rPr' : '';
    }
    const look = name === 'rStyle' && this.looks.get(attributeOf(tag, '\\w+:val') ?? '');
    if (look) for (const said of look.values()) this.hear(said);
    if (kind !== 'end') {
      this.#joint = lookOf(tag) ?? this.#joint;
      if (name === 'vanish') this.#isHidden = isOn(tag);
      if (isStruck(tag)) this.#struckBy = name;
      else if (this.#struckBy === name) this.#struckBy = ''; // unlike its style
    }
    return isBorder ? this.#mark(false) : '';
  }

  /** The text, with what belongs between it and the one before. Nobody sees what is hidden. */
  joined(text: string): string {
    if (this.#isHidden) return '';
    const joint = this.#joint === this.#last ? '' : this.#joint || ' ';
    const closing = this.#struckBy ? '' : this.#mark(false);
    const whole = closing + jointOf(this.#end, text, joint) + (text.trim() && this.#mark(this.#struckBy !== '')) + text;
    this.#last = this.#joint;
    this.#end = text.slice(-1);
    return whole;
  }

  #mark(isStruck: boolean): string {
    const isNew = isStruck !== this.#isOpen;
    this.#isOpen = isStruck;
    return isNew ? STRUCK : '';
  }
}

export const isOn = ({ attributes }: Tag): boolean => !/"(?:0|false|off)"/.test(attributes);

const isStruck = (tag: Tag): boolean =>
  tag.name === 'rPr'
    ? /\sstrike="(?:sng|dbl)/.test(tag.attributes)
    : (tag.name === 'strike' || tag.name === 'dstrike') && isOn(tag);

/** Raised text, and text that is lowered or struck out: Word and Excel say it in tags, PowerPoint in attributes. */
function lookOf(tag: Tag): '^' | ' ' | undefined {
  const { name, attributes } = tag;
  const says = (pattern: RegExp) => pattern.test(attributes);
  if (name === 'vertAlign') return says(/"superscript"/) ? '^' : says(/"subscript"/) ? ' ' : undefined;
  if (name === 'rPr' && says(/\sbaseline="[1-9]/)) return '^';
  return isStruck(tag) || (name === 'rPr' && says(/\sbaseline="-/)) ? ' ' : undefined;
}
