import { z } from 'zod';
import { parseUiReport, type UiReportSchema } from './ui-report.js';

type Elements = Readonly<Record<string, unknown>>;

/** A document as an agent would write it. Several elements hang from a root of their own, unless one is called "root". */
export const reportOf = (elements: Elements, more: Readonly<Record<string, unknown>> = {}) => {
  const keys = Object.keys(elements);
  const isWhole = keys.length === 1 || Object.hasOwn(elements, 'root');
  return {
    schemaVersion: 1,
    title: 'Prices',
    source: { label: 'Exchange', reference: 'https://example.com/prices', sample: true },
    spec: isWhole
      ? { root: Object.hasOwn(elements, 'root') ? 'root' : keys[0], elements }
      : { root: 'root', elements: { root: { type: 'Stack', children: keys }, ...elements } },
    ...more,
  };
};

export const parsedReport = (elements: Elements, more?: Readonly<Record<string, unknown>>): UiReportSchema =>
  parseUiReport(JSON.stringify(reportOf(elements, more)));

/** What is wrong with a report of these elements, each behind its place in the document. */
export function faults(elements: Elements, more?: Readonly<Record<string, unknown>>): string[] {
  try {
    parsedReport(elements, more);
    return [];
  } catch (error) {
    if (!(error instanceof z.ZodError)) throw error;
    return error.issues.map(({ path, message }) => [...path, message].join(' | '));
  }
}

/** A single element, called like its type. */
export const single = (type: string, props: object, more = {}) => ({ [type]: { type, props, ...more } });

export const text = (text = 'Hello') => ({ type: 'Text', props: { text } });

/** Rows of the columns "day", "open", "high", "low", "close" and "volume"; further columns as they are given. */
export const prices = (key: string, rows: readonly Readonly<Record<string, unknown>>[] = [{}, { day: 2 }]) => {
  const values = rows.map((row) => ({ day: 1, open: 2, high: 4, low: 1, close: 3, volume: 9, ...row }));
  const columns = Object.keys(values[0] ?? { day: 1 }).map((name) => ({ key: name, label: name }));
  return {
    type: 'DataTable',
    props: { id: key, label: 'Prices', columns, rows: values.map((row, index) => ({ id: `r${index}`, values: row })) },
  };
};

export const chart = (props: Readonly<Record<string, unknown>>) => ({
  type: 'Chart',
  props: { table: 'prices', title: 'Trend', category: 'day', ...props },
});
