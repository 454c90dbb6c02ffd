import { type KeyboardEvent, memo, type ReactNode, useMemo } from 'react';
import { classes } from './classes.js';
import { oneStop } from './one-stop.js';
import type { Sort } from './sort.js';
import { type Column, TableHead } from './table-head.js';
import { usePrinting } from './use-printing.js';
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
  sort?: Sort | undefined;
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
export function Table<Row>({ columns, sort, ...props }: Props<Row>) {
  const isPrinting = usePrinting();
  const parts = isPrinting ? partsForPaper(columns) : [columns];
  return parts.map((part, index) => (
    <TablePart key={index} columns={part} sort={isPrinting ? undefined : sort} {...props} />
  ));
}

const widthOf = (columns: readonly Column<never>[]): number =>
  columns.reduce((sum, { width = LEAST_WIDTH }) => sum + width, 0);

/**
 * Paper cannot be scrolled: columns that have no room beside the others follow below, again behind the first one. Long
 * texts take what the short ones leave.
 */
function partsForPaper<Row>(columns: readonly Column<Row>[]): Column<Row>[][] {
  const [first, ...others] = columns.flatMap(({ width = LEAST_WIDTH, ...column }) => {
    if (column.isControl) return [];
    return width < LEAST_WIDTH ? { ...column, width } : column;
  });
  if (!first) return [];
  const parts = [[first]];
  for (const column of others) {
    const part = parts.at(-1) as Column<Row>[];
    if (part.length === 1 || widthOf([...part, column]) <= PAPER_WIDTH) part.push(column);
    else parts.push([first, column]);
  }
  return parts;
}

function TablePart<Row>({ label, columns, rows, keyOf, onOpen, current, sort, empty }: Props<Row>) {
  const keys = useMemo(() => rows.map(keyOf), [rows, keyOf]);
  const { drawn, body } = useRowsInView<HTMLTableSectionElement>(keys);
  return (
    <div ref={oneStop} className="relative min-h-0 scroll-pt-8 overflow-auto print:overflow-visible">
      <table
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the arrow keys lead through its rows
        role="grid"
        aria-label={label}
        aria-rowcount={rows.length + 1}
        className="w-full table-fixed border-separate border-spacing-0 print:min-w-0!"
        style={{ minWidth: widthOf(columns) }}
      >
        <colgroup>
          {columns.map(({ id, width }) => (
            <col key={id} style={{ width }} />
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
