import { attributeOf, type Tag } from './xml.js';

/** Signs written as tags. Two belong to formulas: between a number and its power, and between the parts of a fraction. */
const written: Readonly<Record<string, string>> = { noBreakHyphen: '-', sup: '^', den: '/' };

/** What people see in place of the letters of these fonts: the difference between yes and no, or between 5 and ±5. */
const fonts: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  Symbol: {
    ...{ A3: '≤', B3: '≥', B1: '±', B0: '°', B4: '×', B8: '÷', B9: '≠', BB: '≈', A5: '∞', D7: '·', AE: '→', B7: '•' },
    ...{ '44': 'Δ', '57': 'Ω', '53': 'Σ', '61': 'α', '62': 'β', '67': 'γ', '6C': 'λ', '6D': 'μ', '70': 'π', '73': 'σ' },
  },
  Wingdings: { '6F': '☐', A8: '☐', FD: '☒', FE: '☑', FC: '✓', FB: '✗', E0: '→', D8: '•', A7: '•' },
  'Wingdings 2': { A3: '☐', '52': '☑', '53': '☒', '54': '☒', '50': '✓', '4F': '✗' },
};

/** Hears the tags of a document, and gives the signs that stand there instead of text. */
export class Signs {
  #isTicked = false;

  hear(tag: Tag): string {
    const { name, kind, attributes } = tag;
    if (name === 'checkBox' && kind === 'end') return this.#isTicked ? '☒' : '☐';
    if (kind === 'end') return '';
    if (name === 'checkBox') this.#isTicked = false;
    if (name === 'default' || name === 'checked') this.#isTicked = !/"(?:0|false|off)"/.test(attributes);
    if (name === 'sym') {
      const code = attributeOf(tag, '\\w+:char')?.slice(-2).toUpperCase() ?? '';
      return fonts[attributeOf(tag, '\\w+:font') ?? '']?.[code] ?? '\ufffd';
    }
    return Object.hasOwn(written, name) ? (written[name] ?? '') : '';
  }
}
