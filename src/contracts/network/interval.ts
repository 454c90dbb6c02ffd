import { z } from 'zod';

/** With "Z" or an offset, so that it names one moment. */
export const InstantSchema = z.iso.datetime({ offset: true });

const DAY_MS = 86_400_000;

export function lastsAtMostADay(start: string, end: string): boolean {
  const length = Date.parse(end) - Date.parse(start);
  return length > 0 && length <= DAY_MS;
}
