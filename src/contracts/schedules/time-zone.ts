import { text } from '../text.js';
import { formatter } from './time-rules.js';

export const TimeZoneSchema = text(1, 80).refine(isKnown, 'Use an IANA timezone');

function isKnown(timeZone: string): boolean {
  try {
    formatter(timeZone);
    return true;
  } catch {
    return false;
  }
}
