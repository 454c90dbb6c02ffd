import { getUiLocale } from './language/locale.js';

/** The host refuses the page that is asked for, and opens the file itself: in a window of its own, or in its program. */
export function openOutput(path: string): void {
  const address = new URL(location.href);
  address.hash = String(new URLSearchParams({ outputPreview: path, uiLanguage: getUiLocale() }));
  window.open(address, '_blank');
}
