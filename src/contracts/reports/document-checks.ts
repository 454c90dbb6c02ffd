import { hasRepeats } from '../identifiers.js';
import { validateChartData } from './chart-data.js';
import type { ReportElement } from './elements/element.js';
import type { DataTableProps } from './elements/table.js';
import { issue } from './issue.js';

export const MAX_REPORT_IMAGES = 12;
const MAX_ELEMENTS = 120;
const MAX_DEPTH = 6;

interface Spec {
  readonly root: string;
  readonly elements: Readonly<Record<string, ReportElement>>;
}
type Issues = Iterable<ReturnType<typeof issue>>;
type Bound = Extract<ReportElement, { type: 'Filter' | 'Chart' | 'ActionBar' }>;

/** What the fields cannot say each for itself: whether the elements form one tree, and fit the tables that they name. */
export function* documentIssues(spec: Spec): Issues {
  const elements = Object.entries(spec.elements);
  if (elements.filter(([, { type }]) => type === 'Image').length > MAX_REPORT_IMAGES) {
    yield issue(`At most ${MAX_REPORT_IMAGES} Image elements are supported.`);
  }
  if (elements.length > MAX_ELEMENTS) yield issue(`At most ${MAX_ELEMENTS} report elements are supported.`);

  const visited = new Set<string>();
  yield* treeIssues(spec, spec.root, 1, visited, new Set());
  for (const [key, element] of elements) {
    if (element.type === 'DataTable') yield* tableIssues(key, element.props);
    if (element.type === 'Filter' || element.type === 'Chart' || element.type === 'ActionBar') {
      yield* bindingIssues(key, element, spec);
    }
  }
  if (visited.size !== elements.length) yield issue('Every element must be reachable from the root.');
}

function* treeIssues(spec: Spec, key: string, depth: number, visited: Set<string>, eventIds: Set<string>): Issues {
  const element = spec.elements[key];
  if (depth > MAX_DEPTH || visited.has(key)) {
    yield issue(`Report must be a tree, at most ${MAX_DEPTH} levels deep.`);
  } else if (!element) {
    yield issue('Report references a missing element.');
  } else {
    visited.add(key);
    for (const child of element.children) yield* treeIssues(spec, child, depth + 1, visited, eventIds);
    if (element.type !== 'EventTable') return;
    for (const { id } of element.props.rows) {
      if (eventIds.has(id)) yield issue('Event IDs must be unique across the report.');
      eventIds.add(id);
    }
  }
}

function* tableIssues(key: string, { id, columns, rows }: DataTableProps): Issues {
  if (id !== key) {
    const meant = JSON.stringify(key);
    const message = `DataTable ${meant} has props.id ${JSON.stringify(id)}. Set props.id to ${meant}; Chart/Filter/ActionBar table references use this element key.`;
    yield issue(message, 'spec', 'elements', key, 'props', 'id');
  }
  const names = new Set(columns.map((column) => column.key));
  if (names.size < columns.length) yield issue('Table columns must be unique.');
  if (hasRepeats(rows.map((row) => row.id))) yield issue('Table row IDs must be unique.');
  for (const { values } of rows) {
    const written = Object.keys(values);
    if (written.length !== names.size || !written.every((name) => names.has(name))) {
      yield issue('Table row values must match its columns; use null for missing data.');
    }
  }
}

function* bindingIssues(key: string, element: Bound, { elements }: Spec): Issues {
  const source = elements[element.props.table];
  if (source?.type !== 'DataTable') {
    const message = `${element.type} ${JSON.stringify(key)} references ${JSON.stringify(element.props.table)}, which is not a DataTable element. Add that DataTable with props.id equal to its element key and include it in the report tree, or point table to an existing DataTable key. Keep requested charts when repairing bindings; do not invent missing observations. If verified data is unavailable, explicitly report the unmet chart requirement.`;
    yield issue(message, 'spec', 'elements', key, 'props', 'table');
    return;
  }
  const table = source.props;
  const isColumn = (name: string) => table.columns.some((column) => column.key === name);
  if (element.type === 'Filter') {
    const { fields } = element.props;
    if (hasRepeats(fields) || !fields.every(isColumn)) yield issue('Filter fields must be unique table columns.');
  }
  if (element.type === 'Chart') {
    const { category, aggregate, value = '' } = element.props;
    for (const message of validateChartData(element.props, table)) yield issue(message);
    if (!isColumn(category)) yield issue('Chart category must be a table column.');
    if (aggregate === 'sum' && !(isColumn(value) && Number.isFinite(total(table, value)))) {
      yield issue('Sum charts require a finite numeric value column with no missing values.');
    }
  }
}

/** Not a number where a cell holds none. */
const total = ({ rows }: DataTableProps, column: string): number =>
  rows.reduce((sum, { values: { [column]: cell } }) => sum + (typeof cell === 'number' ? Math.abs(cell) : NaN), 0);
