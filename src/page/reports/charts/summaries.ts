import { t } from '../../shared/language/translate.js';
import type { Row } from '../tables/cell.js';
import type { Chart } from './chart-rows.js';

/** All that a chart shows of a row, in words. */
export function summaryOf({ values }: Row, { category, series = [], ohlc }: Chart): string {
  const parts = series.map(({ label, value }) => `${label}: ${values[value] ?? t('Missing data')}`);
  if (ohlc) {
    const { open, high, low, close, volume, volumeLabel } = ohlc;
    // With their values: by themselves the words stand for other things.
    parts.push(t('Open: {v0}', { v0: values[open] }), t('High: {v0}', { v0: values[high] }));
    parts.push(t('Low: {v0}', { v0: values[low] }), t('Close: {v0}', { v0: values[close] }));
    if (volume !== undefined) parts.push(`${volumeLabel}: ${values[volume]}`);
  }
  return [String(values[category]), ...parts].join('; ');
}
