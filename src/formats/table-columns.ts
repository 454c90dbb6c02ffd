const MAX_COLUMNS = 50;

/** Finds the columns of the cells of a table: some stand beside others that began further up. */
export class TableColumns {
  #row = 0;
  #next = 0;
  /** The last row of the cell that began last in each column. */
  #lastRows: number[] = [];

  beginRow(): void {
    this.#row++;
    this.#next = 0;
  }

  /** No cell reaches from the head of a table into its body. */
  beginPart(): void {
    this.#lastRows = [];
  }

  /** The column of the next cell, which spans as much as its page says. */
  place({ colspan = '', rowspan = '' }: Readonly<Record<string, string>>): number {
    while ((this.#lastRows[this.#next] ?? -1) >= this.#row) this.#next++;
    const column = this.#next;
    this.#next += Math.min(Math.max(Math.floor(Number(colspan)) || 1, 1), MAX_COLUMNS);
    const rows = rowspan.trim() === '0' ? Number.POSITIVE_INFINITY : Number(rowspan) || 1;
    for (let each = column; rows > 1 && each < Math.min(this.#next, MAX_COLUMNS); each++) {
      this.#lastRows[each] = this.#row + rows - 1;
    }
    return column;
  }
}
