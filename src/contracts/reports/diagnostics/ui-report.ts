import type { OutputDiagnosticsSchema } from '../../outputs/output-result.js';
import type { ElementType } from '../elements/element.js';
import type { DataTableProps } from '../elements/table.js';
import type { UiReportSchema } from '../ui-report.js';
import { finalize } from './warnings.js';

/** What shows more than text does. */
export const STRUCTURED_UI_TYPES: ReadonlySet<ElementType> = new Set<ElementType>([
  'Metric',
  'DataTable',
  'KeyValueList',
  'Timeline',
  'Checklist',
  'Chart',
  'NetworkTopology',
  'FlowDiagram',
  'LocationMap',
]);

export const diagnoseUiReport = ({ spec }: UiReportSchema): OutputDiagnosticsSchema =>
  finalize(reportWarnings(spec.elements));

function* reportWarnings(elements: UiReportSchema['spec']['elements']): Iterable<string> {
  const entries = Object.entries(elements);
  if (entries.length >= 4 && !entries.some(([, { type }]) => STRUCTURED_UI_TYPES.has(type))) {
    yield 'UI report structure: report uses only text/container blocks without structured visual components (Metric, DataTable, KeyValueList, Chart, Timeline, Checklist).';
  }
  for (const [key, element] of entries) {
    if (element.type === 'DataTable') yield* tableWarnings(key, element.props);
    if (element.type !== 'Chart') continue;
    const { table, category } = element.props;
    const source = elements[table];
    if (source?.type === 'DataTable' && categoriesOf(source.props, category).size < 2) {
      yield `Chart '${key}': source table '${table}' has fewer than 2 distinct '${category}' categories, producing a degenerate chart.`;
    }
  }
}

const isEmpty = (cell: unknown): boolean => cell === null || cell === undefined || cell === '';

const categoriesOf = ({ rows }: DataTableProps, column: string) =>
  new Set(rows.map(({ values }) => values[column]).filter((value) => !isEmpty(value)));

function* tableWarnings(key: string, { rows, columns }: DataTableProps): Iterable<string> {
  if (rows.length === 1) {
    yield `DataTable '${key}': table has only 1 row; use KeyValueList or Metric for single-record data, or include comparison rows.`;
  }
  const cells = rows.length * columns.length;
  const empty = rows.flatMap(({ values }) => Object.values(values).filter(isEmpty)).length;
  if (cells >= 4 && empty > cells / 2) {
    yield `DataTable '${key}': over 50% of table cells are empty/null; remove unpopulated columns or use KeyValueList.`;
  }
}
