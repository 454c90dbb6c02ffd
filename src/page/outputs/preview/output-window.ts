import { getUiLocale } from '../../shared/language/locale.js';

/** The host refuses the page that is asked for, and opens a window of its own with the file. */
export function openOutputWindow(path: string): void {
  const address = new URL(location.href);
  address.hash = String(new URLSearchParams({ outputPreview: path, uiLanguage: getUiLocale() }));
  window.open(address, '_blank');
}
