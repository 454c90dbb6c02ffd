import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useMemo } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Tick } from '../../shared/kit/checkbox.js';
import { Table } from '../../shared/kit/table.js';
import type { Column } from '../../shared/kit/table-head.js';
import { usePrinting } from '../../shared/kit/use-printing.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { ExternalLink } from '../../shared/markdown/external-link.js';
import { useStore } from '../../shared/store.js';
import { Panel } from '../panel.js';
import { useTable } from '../report-host.js';
import { cell, type Row } from './cell.js';
import { columnWidths } from './column-widths.js';
import { sortedRows, type TableModel } from './table-model.js';

export function GenericTable({ id }: { id: string }) {
  const locale = useUiLocale();
  const model = useTable(id);
  const { rows, selected, sort, descending, page: wanted } = useStore(model, (state) => state);
  const { label, rows: all, pageSize } = model.table;
  const sorted = useMemo(() => sortedRows(rows, sort, descending, locale), [rows, sort, descending, locale]);
  const pages = Math.max(1, Math.ceil(rows.length / pageSize));
  const page = Math.min(wanted, pages - 1);
  const isPrinting = usePrinting();
  const shown = useMemo(
    () => (isPrinting ? sorted : sorted.slice(page * pageSize, (page + 1) * pageSize)),
    [isPrinting, sorted, page, pageSize],
  );
  const columns = useMemo(() => columnsOf(model), [model, locale]);
  return (
    <Panel
      name={label}
      title={label}
      isWide
      aside={
        <p role="status" className="text-xs text-ink-3 tabular-nums">
          {rows.length} {t('of')} {all.length} {t('rows ·')} {selected.length} {t('selected')}
        </p>
      }
    >
      <Table
        label={label}
        columns={columns}
        rows={shown}
        keyOf={idOf}
        sort={{ by: sort, descending, choose: (column) => model.sortBy(column) }}
        empty={<p className="px-3 py-4 text-ink-2">{t('No rows match these filters.')}</p>}
      />
      {pages > 1 && (
        <nav
          aria-label={t('{v0} pages', { v0: label })}
          className="flex items-center justify-end gap-2 text-ink-2 print:hidden"
        >
          <Button icon={ChevronLeft} busy={page === 0} onClick={() => model.set({ page: page - 1 })}>
            {t('Previous')}
          </Button>
          <span className="tabular-nums">
            {t('Page')} {page + 1} {t('of')} {pages}
          </span>
          <Button busy={page === pages - 1} onClick={() => model.set({ page: page + 1 })}>
            {t('Next')}
            <ChevronRight aria-hidden className="size-4" strokeWidth={1.75} />
          </Button>
        </nav>
      )}
    </Panel>
  );
}

const idOf = ({ id }: Row) => id;

function columnsOf(model: TableModel): Column<Row>[] {
  const { table } = model;
  const widths = columnWidths(table);
  const select: Column<Row> = {
    id: '', // no other column has an empty key
    label: t('Select'),
    width: 68,
    isControl: true,
    cell: ({ id }) => <RowTick model={model} id={id} />,
  };
  const isNumber = (key: string) =>
    table.rows.some(({ values }) => typeof values[key] === 'number') &&
    table.rows.every(({ values }) => typeof values[key] === 'number' || values[key] === null);
  return [
    select,
    ...table.columns.map(({ key, label }, index): Column<Row> => {
      const show = ({ values }: Row) => {
        const value = values[key];
        return typeof value === 'string' ? <ExternalLink href={value}>{cell(value)}</ExternalLink> : cell(value);
      };
      return {
        id: key,
        label,
        cell: show,
        sorts: true,
        width: widths[index] as number,
        ...(isNumber(key) && { align: 'end' }),
      };
    }),
  ];
}

function RowTick({ model, id }: { model: TableModel; id: string }) {
  useUiLocale();
  const isTicked = useStore(model, ({ ticked }) => ticked.has(id));
  const name = t('Select {v0} row {v1}', { v0: model.table.label, v1: id });
  return <Tick label={name} checked={isTicked} onChange={(checked) => model.tick(id, checked)} />;
}
