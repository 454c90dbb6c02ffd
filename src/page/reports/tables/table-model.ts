import { Store } from '../../shared/store.js';
import { type Cell, cell, type Row, type Table, token } from './cell.js';

interface View {
  query: string;
  /** What each column must hold, as a token; empty for anything. */
  filters: ReadonlyMap<string, string>;
  /** The ids of the ticked rows, kept across pages and filters. */
  ticked: ReadonlySet<string>;
  /** The key of a column, empty for the order of the source. */
  sort: string;
  descending: boolean;
  page: number;
}

interface State extends View {
  /** The rows that pass the filters, in the order of the source. */
  rows: readonly Row[];
  /** The ids of the ticked ones among `rows`. */
  selected: readonly string[];
}

const initial: View = { query: '', filters: new Map(), ticked: new Set(), sort: '', descending: false, page: 0 };

/** A table as all see it that belong to it: its filters, its charts and its actions. */
export class TableModel extends Store<State> {
  #texts: readonly string[] | undefined;

  constructor(readonly table: Table) {
    super({ ...initial, rows: table.rows, selected: [] });
  }

  search(query: string): void {
    this.#show({ query, page: 0 });
  }

  filter(column: string, wanted: string): void {
    this.#show({ filters: new Map(this.state.filters).set(column, wanted), page: 0 });
  }

  sortBy(column: string): void {
    const { sort, descending } = this.state;
    this.set({ sort: column, descending: sort === column && !descending, page: 0 });
  }

  tick(id: string, isTicked: boolean): void {
    const ticked = new Set(this.state.ticked);
    if (isTicked) ticked.add(id);
    else ticked.delete(id);
    this.#show({ ticked });
  }

  clearSelection(): void {
    this.#show({ ticked: initial.ticked });
  }

  reset(): void {
    this.#show(initial);
  }

  #show(change: Partial<View>): void {
    const view = { ...this.state, ...change };
    const rows = change.query === undefined && !change.filters ? view.rows : this.#rowsOf(view);
    const selected = view.ticked.size ? rows.flatMap(({ id }) => (view.ticked.has(id) ? id : [])) : [];
    this.set({ ...change, rows, selected });
  }

  #rowsOf({ query, filters }: View): readonly Row[] {
    const { rows, columns } = this.table;
    const wanted = [...filters].filter(([, value]) => value !== '');
    const words = query.toLocaleLowerCase();
    if (!words && wanted.length === 0) return rows;
    // No search holds a line break, so that it never finds the end of one cell with the beginning of the next.
    this.#texts ??= rows.map(({ values }) =>
      columns.map(({ key }) => cell(values[key]).toLocaleLowerCase()).join('\n'),
    );
    const texts = this.#texts;
    const found = rows.filter(
      ({ values }, index) =>
        texts[index]?.includes(words) && wanted.every(([column, value]) => token(values[column]) === value),
    );
    const shown = this.state.rows; // charts are drawn again when they change
    return found.length === shown.length && found.every((row, index) => row === shown[index]) ? shown : found;
  }
}

/** Numbers by value, then texts, then what is missing; the other way round when descending. Equal rows keep their order. */
export function sortedRows(rows: readonly Row[], column: string, descending: boolean, locale: string): readonly Row[] {
  if (!column) return rows;
  const { compare } = new Intl.Collator(locale, { numeric: true });
  const rank = (value: Cell | undefined) => (value == null ? 2 : typeof value === 'number' ? 0 : 1);
  const sorted = rows.toSorted((left, right) => {
    const [a, b] = [left.values[column], right.values[column]];
    if (typeof a === 'number' && typeof b === 'number') return a - b;
    return rank(a) - rank(b) || compare(cell(a), cell(b));
  });
  return descending ? sorted.reverse() : sorted;
}

/** The different values of a column, in the order in which they first occur. */
export function choicesOf({ rows }: Table, column: string): { value: string; label: string }[] {
  const choices = new Map(rows.map(({ values }) => [token(values[column]), cell(values[column])]));
  return [...choices].map(([value, label]) => ({ value, label }));
}
