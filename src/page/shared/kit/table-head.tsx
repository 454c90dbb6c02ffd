import { ArrowDown, ArrowUp } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../language/translate.js';
import { classes } from './classes.js';
import type { Sort } from './sort.js';

export interface Column<Row> {
  id: string;
  label: string;
  cell: (row: Row) => ReactNode;
  /** In pixels. Columns without one share what is left. */
  width?: number;
  /** For numbers and actions. */
  align?: 'end';
  /** In place of the label, such as a tick box for all rows. */
  head?: ReactNode;
  /** Its head sorts the rows, if the table has a `sort`. */
  sorts?: boolean;
  /** Something to click, for which paper has no use. */
  isControl?: boolean;
}

interface Props<Row> {
  /** The name of the table. */
  label: string;
  columns: readonly Column<Row>[];
  sort: Sort | undefined;
}

/** Stays in view while the rows scroll. The arrow keys reach it above the first row if it has buttons. */
export const TableHead = <Row,>({ label, columns, sort }: Props<Row>) => (
  <thead className="sticky top-0 z-10 bg-(--ground) print:static">
    <tr aria-rowindex={1} data-row={sort && -1}>
      {columns.map((column) => (
        <th
          key={column.id}
          scope="col"
          aria-sort={column.sorts ? orderOf(column.id, sort) : undefined}
          className={classes(
            'h-8 border-b border-line px-3 text-xs font-medium text-ink-3',
            column.align ? 'text-end' : 'text-start',
          )}
        >
          {column.head ?? (column.sorts && sort ? <Sorter table={label} column={column} sort={sort} /> : column.label)}
        </th>
      ))}
    </tr>
  </thead>
);

const orderOf = (id: string, sort: Sort | undefined) =>
  sort?.by !== id ? 'none' : sort.descending ? 'descending' : 'ascending';

interface SorterProps {
  table: string;
  column: { id: string; label: string };
  sort: Sort;
}

function Sorter({ table, column: { id, label }, sort }: SorterProps) {
  const Arrow = sort.descending ? ArrowDown : ArrowUp;
  return (
    <button
      type="button"
      aria-label={t('Sort {v0} by {v1}', { v0: table, v1: label })}
      onClick={() => sort.choose(id)}
      className="-mx-1.5 inline-flex h-6 items-center gap-1 rounded-md px-1.5 font-medium hover:bg-fill hover:text-ink"
    >
      {label}
      {sort.by === id && <Arrow aria-hidden className="size-3.5" strokeWidth={2} />}
    </button>
  );
}
