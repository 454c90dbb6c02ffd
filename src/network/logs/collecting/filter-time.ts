/** What a clock in the zone shows, as the device tool wants it: `2024/05/02 07:30:00`. */
export function filterTime(instant: number, timeZone: string): string {
  const digits = '2-digit';
  const format = new Intl.DateTimeFormat('en-US', {
    ...{ year: 'numeric', month: digits, day: digits, hour: digits, minute: digits, second: digits },
    ...{ hourCycle: 'h23', calendar: 'gregory', numberingSystem: 'latn', timeZone },
  });
  const parts = new Map(format.formatToParts(instant).map(({ type, value }) => [type, value]));
  const join = (separator: string, ...types: Intl.DateTimeFormatPartTypes[]) =>
    types.map((type) => parts.get(type)).join(separator);
  return `${join('/', 'year', 'month', 'day')} ${join(':', 'hour', 'minute', 'second')}`;
}
