import { type CSSProperties, type KeyboardEvent, memo, type ReactNode, useMemo } from 'react';
import { classes } from './classes.js';
import { oneStop } from './one-stop.js';
import type { Sort } from './sort.js';
import { type Column, TableHead } from './table-head.js';
import { useRowsInView } from './use-rows-in-view.js';

interface Props<Row> {
  label: string;
  /** Kept outside the component, or by `useMemo`: rows are drawn again when they change. */
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  keyOf: (row: Row) => string;
  /** Enter, or a double click. */
  onOpen?: (row: Row) => void;
  /** The key of the row that is shown beside the table. */
  current?: string | undefined;
  sort?: Sort;
  /** Stands in place of the rows when there are none. */
  empty?: ReactNode;
}

const LEAST_WIDTH = 200;
/** Inside the card of a printed report. */
const PAPER_WIDTH = 860;

/**
 * Scrolls below its head, and draws only the rows in view. It is one stop of the Tab key: the arrow keys lead from row to
 * row and to what is in one, the space bar ticks it.
 */
export function Table<Row>({ label, columns, rows, keyOf, onOpen, current, sort, empty }: Props<Row>) {
  const keys = useMemo(() => rows.map(keyOf), [rows, keyOf]);
  const { drawn, body } = useRowsInView<HTMLTableSectionElement>(keys);
  const leastWidth = columns.reduce((sum, { width = LEAST_WIDTH }) => sum + width, 0);
  return (
    <div ref={oneStop} className="relative min-h-0 scroll-pt-8 overflow-auto print:overflow-visible">
      <table
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the arrow keys lead through its rows
        role="grid"
        aria-label={label}
        aria-rowcount={rows.length + 1}
        className="w-full table-fixed border-separate border-spacing-0 print:min-w-0!"
        style={{ minWidth: leastWidth }}
      >
        <colgroup>
          {columns.map(({ id, width }) => (
            <col key={id} style={widthOf(width, leastWidth)} className="print:w-(--share)!" />
          ))}
        </colgroup>
        <TableHead label={label} columns={columns} sort={sort} />
        <tbody {...body}>
          {drawn.flatMap(({ index, room }) => {
            const row = rows[index] as Row;
            const key = keys[index] as string;
            return [
              room > 0 && <tr key={`above ${key}`} aria-hidden style={{ height: room }} />,
              <TableRow
                key={key}
                index={index}
                row={row}
                columns={columns}
                onOpen={onOpen}
                isCurrent={key === current}
              />,
            ];
          })}
        </tbody>
      </table>
      {rows.length === 0 && empty}
    </div>
  );
}

/** Paper cannot be scrolled: there, the columns share the width of the page. One without a width takes what is left. */
const widthOf = (width: number | undefined, all: number) =>
  ({ width, '--share': width && `${(100 * width) / Math.max(all, PAPER_WIDTH)}%` }) as CSSProperties;

interface RowProps<Row> extends Pick<Props<Row>, 'columns'> {
  index: number;
  row: Row;
  onOpen: Props<Row>['onOpen'];
  isCurrent: boolean;
}

const TableRow = memo(function TableRow<Row>({ index, row, columns, onOpen, isCurrent }: RowProps<Row>) {
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.target !== event.currentTarget) return;
    if (event.key === 'Enter') onOpen?.(row);
    else if (event.key === ' ') event.currentTarget.querySelector<HTMLElement>('[type=checkbox]')?.click();
    else return;
    event.preventDefault();
  };
  return (
    <tr
      aria-rowindex={index + 2}
      aria-selected={isCurrent || undefined}
      data-row={index}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      onDoubleClick={({ target }) => (target as Element).closest('button, a, input') || onOpen?.(row)}
      className="outline-offset-[-2px] hover:bg-canvas has-checked:bg-accent-soft aria-selected:bg-accent-soft"
    >
      {columns.map(({ id, align, cell }) => (
        <td
          key={id}
          className={classes('border-b border-line px-3 py-1.5 wrap-anywhere', align && 'text-end tabular-nums')}
        >
          {cell(row)}
        </td>
      ))}
    </tr>
  );
}) as <Row>(props: RowProps<Row>) => ReactNode;
