import type { ReportElement } from './elements/element.js';

/** The report that takes elements of another one in. */
interface Destination {
  nameOf(key: string): string;
  childrenOf(children: readonly string[]): string[];
  /** The ids of events that are in use. Those of what is added join them. */
  readonly eventIds: Set<string>;
}

/** An element as it is under its key in another report, with everything in it that names others. */
export function movedElement(
  element: ReportElement,
  key: string,
  { nameOf, childrenOf, eventIds }: Destination,
): ReportElement {
  switch (element.type) {
    case 'Stack':
    case 'ReportCard':
      return { ...element, children: childrenOf(element.children) };
    case 'DataTable':
      return { ...element, props: { ...element.props, id: key } };
    case 'Filter':
      return { ...element, props: { ...element.props, table: nameOf(element.props.table) } };
    case 'Chart':
      return { ...element, props: { ...element.props, table: nameOf(element.props.table) } };
    case 'ActionBar':
      return { ...element, props: { table: nameOf(element.props.table) } };
    case 'EventTable': {
      const rows = element.props.rows.map((row) => {
        if (eventIds.has(row.id)) return { ...row, id: freeName(row.id, eventIds) };
        eventIds.add(row.id);
        return row;
      });
      return { ...element, props: { rows } };
    }
    default:
      return element;
  }
}

/** The name with the first number from 2 on that makes it new. It counts as taken from then on. */
export function freeName(name: string, taken: Set<string>): string {
  let number = 2;
  while (taken.has(`${name}_${number}`)) number++;
  taken.add(`${name}_${number}`);
  return `${name}_${number}`;
}
