/** Formats that each workbook has without describing them. */
const builtIn = [
  { first: 9, last: 10, code: '0%' },
  { first: 18, last: 21, code: 'h:mm:ss' },
  { first: 46, last: 46, code: '[h]:mm:ss' },
  { first: 45, last: 47, code: 'mm:ss' },
  { first: 14, last: 22, code: 'yyyy' },
  { first: 27, last: 36, code: 'yyyy' }, // in the ways of East Asia, as the next ones
  { first: 50, last: 58, code: 'yyyy' },
];

/** Digits behind the fifteenth are not shown in a workbook either: 0.1 + 0.2 is 0.3. */
export const plainNumber = (value: number): string => String(Number(value.toPrecision(15)));

export type Shown = (value: number, startsIn1904: boolean) => string;

/** How a number is shown: as a day, a time, or with its unit, and then with the digits that the format leaves out. */
export function numberFormat(id: number, code?: string): Shown {
  const known = builtIn.find(({ first, last }) => first <= id && id <= last);
  const sections = (code ?? known?.code ?? '')
    .replace(/\[\$([^\]-]*)[^\]]*\]/g, '"$1"') // currencies
    .split(';', 4) // more are not possible
    .map((section) => ({ holds: conditionOf(section), shown: sectionFormat(section) }));
  // Without conditions, the others are for negative numbers and for zero, and look much like the first one.
  const chosen = sections.some(({ holds }) => holds) ? sections : sections.slice(0, 1);
  return (value, startsIn1904) =>
    (chosen.find(({ holds }) => holds?.(value) ?? true)?.shown ?? plainNumber)(value, startsIn1904);
}

/** Reads a condition such as "[>=1000]", behind which numbers are shown in thousands. */
function conditionOf(section: string): ((value: number) => boolean) | undefined {
  const [, sign, limit] = /\[([<>=]+)(-?[\d.]+)\]/.exec(section) ?? [];
  if (!sign) return undefined;
  return (value) => {
    const difference = value - Number(limit);
    return sign === '<>' ? difference !== 0 : sign.includes(difference === 0 ? '=' : difference < 0 ? '<' : '>');
  };
}

function sectionFormat(code: string): Shown {
  const section = code.replace(/\[(?!h+\]|m+\]|s+\])[^\]]*\]|[_*]./gi, ''); // colours, conditions, and room
  const signs = section.replace(/"[^"]*"|\\.|General/g, '');
  if (/[yd]/i.test(signs)) return (value, startsIn1904) => shownDate(startsIn1904 ? value + 1_462 : value);
  if (/[mhs]/i.test(signs)) {
    const longest = signs.includes('[') ? Number.POSITIVE_INFINITY : YEAR; // what is longer is the time of some day
    return (value, startsIn1904) =>
      value < longest ? shownTime(value) : shownDate(startsIn1904 ? value + 1_462 : value);
  }
  if (/^0[0#]+$/.test(signs.replace(/[\s()+-]/g, '')) && /[0#][^0#]+[0#]/.test(section)) return inGroups(section);
  return withUnit(section.replace(/"([^"]*)"|\\(.)/g, '$1$2').replace(/^\+/, ''));
}

/** Shows a number as phone numbers are shown: without its first zero, it would be another one. */
function inGroups(section: string): Shown {
  const places = section.replace(/"[^"]*"|\\./g, '').match(/[0#]/g)?.length ?? 0;
  return (value) => {
    const digits = String(value).padStart(places, '0');
    if (!/^\d+$/.test(digits) || digits.length > places) return plainNumber(value);
    let at = 0;
    return section.replace(/"([^"]*)"|\\(.)|[0#]/g, (_, quoted, escaped) => quoted ?? escaped ?? digits[at++]).trim();
  };
}

function withUnit(shown: string): (value: number) => string {
  const [place = '', ...others] = shown.match(/General|[#0?][#0?.,]*(?:E[+-]0+)?/g) ?? [];
  if (place === '' || others.length > 0) return plainNumber; // fractions
  const thousands = /,*$/.exec(place)?.[0].length ?? 0;
  const factor = (shown.includes('%') ? 100 : 1) / 1_000 ** thousands;
  const digits = /^0+$/.test(place) ? place.length : 0; // of a postal code
  return (value) => {
    const number = plainNumber(Math.abs(value) * factor).padStart(digits, '0');
    return shown.replace(place, () => (value < 0 && !shown.startsWith('-') ? `-${number}` : number)).trim();
  };
}

const YEAR = 366;
const SECONDS = 86_400;
const FIRST_DAY = Date.UTC(1899, 11, 30);

/** Shows a time, also of more than a day: the hours of a month. */
function shownTime(days: number): string {
  const seconds = Math.round(Math.abs(days) * SECONDS);
  const parts = [seconds / 3_600, (seconds / 60) % 60, seconds % 60].map((part) => String(Math.floor(part)));
  return (days < 0 ? '-' : '') + parts.map((part) => part.padStart(2, '0')).join(':');
}

function shownDate(days: number): string {
  const date = new Date(FIRST_DAY + Math.round(days * SECONDS) * 1_000);
  if (days < 0 || Number.isNaN(date.getTime())) return String(days);
  if (days < 1) return shownTime(days);
  const [day = '', time = ''] = date.toISOString().slice(0, 19).split('T');
  return time === '00:00:00' ? day : `${day} ${time}`;
}
