import type { Tag } from './xml.js';

/** What stands between the digits of two pieces of text that look different. Without it, 10 to the sixth would be 106. */
export const jointOf = (end: string, text: string, joint: string): string =>
  /\d/.test(end) && /^[-−]?\d/.test(text) ? joint : '';

/** Behind these, another text begins, or another sign stands between. */
const borders = new Set('br cr den noBreakHyphen p si sup sym tab tc txbxContent'.split(' '));

/** Hears all tags of an Office file, and keeps its texts apart as people see them. */
export class Runs {
  #joint = '';
  #last = '';
  /** Of the text before. Asking a long line for its last letter takes long. */
  #end = '';

  hear(tag: Tag): void {
    if (borders.has(tag.name)) this.#end = '';
    if (tag.kind === 'end') return;
    if (tag.name === 'r') this.#joint = '';
    this.#joint = lookOf(tag) ?? this.#joint;
  }

  /** The text, with what belongs between it and the one before. */
  joined(text: string): string {
    const joint = this.#joint === this.#last ? '' : this.#joint || ' ';
    const whole = jointOf(this.#end, text, joint) + text;
    this.#last = this.#joint;
    this.#end = text.slice(-1);
    return whole;
  }
}

/** Raised text, and text that is lowered or struck out: Word and Excel say it in tags, PowerPoint in attributes. */
function lookOf({ name, attributes }: Tag): '^' | ' ' | undefined {
  const says = (pattern: RegExp) => pattern.test(attributes);
  if (name === 'vertAlign') return says(/"superscript"/) ? '^' : says(/"subscript"/) ? ' ' : undefined;
  if (name === 'strike' || name === 'dstrike') return says(/"(?:0|false|off)"/) ? undefined : ' ';
  if (name === 'rPr')
    return says(/\sbaseline="[1-9]/) ? '^' : says(/\s(?:baseline="-|strike="(?:sng|dbl))/) ? ' ' : undefined;
  return undefined;
}
