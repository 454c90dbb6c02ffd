import { getUiLocale } from '../../shared/language/locale.js';

/** Date and time where the user is. */
export const localTime = (iso: string): string =>
  new Date(iso).toLocaleString(getUiLocale(), { dateStyle: 'medium', timeStyle: 'short' });
