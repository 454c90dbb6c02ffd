/** A condition on the table `e` and the values for its question marks. */
export interface Filter {
  readonly condition: string;
  readonly values: readonly string[];
}

/**
 * Finds a text within these columns of a thing or in one of its aliases, whatever the case; "%" and "_" are wildcards.
 * The engine knows the case of ASCII letters only. Where the text has others, it first looks past them, and only what is
 * left goes through `lower_case`, which is a hundred times slower.
 */
export function textFilter(text: string, columns: readonly string[]): Filter {
  const loose = text.replace(/\P{ASCII}/gu, (letter) => (hasCase(letter) ? '_' : letter));
  const patterns = loose === text ? [text] : [loose, text.toLowerCase()];
  const found = (column: string) =>
    patterns.map((_, at) => (at === 0 ? `${column} LIKE ?` : `lower_case(${column}) LIKE ?`)).join(' AND ');
  const inAlias = `e.id IN (SELECT entity_id FROM ontology_aliases WHERE ${found('value')})`;
  return {
    condition: `(${[...columns.map((column) => `(${found(`e.${column}`)})`), inAlias].join(' OR ')})`,
    values: [...columns, inAlias].flatMap(() => patterns.map((pattern) => `%${pattern}%`)),
  };
}

const hasCase = (letter: string): boolean => letter.toLowerCase() !== letter.toUpperCase();
