/** Formats that each workbook has: days, times, and both in the ways of East Asia. */
const isBuiltInDate = (id: number): boolean =>
  [
    [14, 22],
    [27, 36],
    [45, 47],
    [50, 58],
  ].some(([first = 0, last = 0]) => id >= first && id <= last);

/** Whether a number is shown as a day or a time. `code` is how the workbook itself describes the format. */
export function isDateFormat(id: number, code?: string): boolean {
  if (code === undefined) return isBuiltInDate(id);
  const signs = code.replace(/"[^"]*"|\\.|\[(?!h+\]|m+\]|s+\])[^\]]*\]/gi, ''); // texts, colours and conditions
  return /[ymdhs]/i.test(signs);
}

const DAY_MS = 86_400_000;
const FIRST_DAY = Date.UTC(1899, 11, 30);

/** A number of days since 1900, as far as it says anything: a day, a time or both. */
export function shownDate(days: number): string {
  const date = new Date(FIRST_DAY + Math.round(days * 86_400) * 1_000);
  if (Number.isNaN(date.getTime()) || days < 0) return String(days);
  const [day = '', time = ''] = date.toISOString().slice(0, 19).split('T');
  if (days < 1) return time;
  return date.getTime() % DAY_MS === 0 ? day : `${day} ${time}`;
}
