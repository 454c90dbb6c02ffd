import type { ReportElement } from './elements/element.js';
import { freeName, movedElement } from './moved-element.js';
import { MAX_SAVED_UI_REPORT_CHARS, parseUiReport, type UiReportSchema } from './ui-report.js';

export type MergeMode = 'append' | 'prepend';
type Spec = UiReportSchema['spec'];
type Elements = Map<string, ReportElement>;
type Container = Extract<ReportElement, { type: 'Stack' | 'ReportCard' }>;

export class UiReportSourceMismatchError extends Error {
  override readonly name = 'UiReportSourceMismatchError';
  constructor() {
    super(
      'Incremental UI updates must keep the same task source label and reference. Read the saved report, keep its task-level source, and use Evidence components for additional section sources. Nothing was published.',
    );
  }
}

/**
 * Adds a report to a saved one: rows to the tables that both have, and everything else to the top level, under keys of
 * its own. What comes out is checked like any saved report.
 */
export function mergeUiReports(
  existing: UiReportSchema,
  incoming: UiReportSchema,
  mode: MergeMode = 'append',
): UiReportSchema {
  const { label, reference, sample } = incoming.source;
  if (label !== existing.source.label || reference !== existing.source.reference) {
    throw new UiReportSourceMismatchError();
  }
  const elements: Elements = new Map(Object.entries(existing.spec.elements));
  const merged = mergeTables(elements, incoming.spec, mode);
  const top = addOthers(elements, incoming.spec, merged);
  const taken = new Set([...elements.keys(), ...Object.keys(incoming.spec.elements)]);
  const root = top.length > 0 ? attach(elements, existing.spec.root, top, mode, taken) : existing.spec.root;
  removeEmptied(elements, new Set([...Object.keys(existing.spec.elements), root]));
  removeUnreachable(elements, root);
  const report: UiReportSchema = {
    ...existing,
    title: mode === 'prepend' ? incoming.title : existing.title,
    source: { ...existing.source, sample: existing.source.sample || sample },
    spec: { root, elements: Object.fromEntries(elements) },
  };
  return parseUiReport(JSON.stringify(report), MAX_SAVED_UI_REPORT_CHARS);
}

/** Gives the keys of the tables whose rows went into saved ones. */
function mergeTables(elements: Elements, addition: Spec, mode: MergeMode): ReadonlySet<string> {
  const merged = new Set<string>();
  for (const [key, element] of Object.entries(addition.elements)) {
    const table = withRows(elements.get(key), element, mode);
    if (!table) continue;
    elements.set(key, table);
    merged.add(key);
  }
  return merged;
}

/** Adds all other elements, and gives the keys that those at the top have now. */
function addOthers(elements: Elements, addition: Spec, merged: ReadonlySet<string>): string[] {
  const top = addition.elements[addition.root];
  const isUnwrapped = isColumn(top);
  const added = Object.entries(addition.elements).filter(
    ([key]) => !merged.has(key) && !(isUnwrapped && key === addition.root),
  );
  const taken = new Set([...elements.keys(), ...Object.keys(addition.elements)]);
  const names = new Map(added.map(([key]) => [key, elements.has(key) ? freeName(key, taken) : key]));
  const nameOf = (key: string) => names.get(key) ?? key;
  const childrenOf = (keys: readonly string[]) => keys.filter((key) => !merged.has(key)).map(nameOf);
  const eventIds = new Set([...elements.values()].flatMap(eventIdsOf));
  for (const [key, element] of added) {
    elements.set(nameOf(key), movedElement(element, nameOf(key), { nameOf, childrenOf, eventIds }));
  }
  return childrenOf(isUnwrapped ? top.children : [addition.root]);
}

/** Gives the root of all, which is new where the saved one cannot take more. */
function attach(elements: Elements, root: string, top: string[], mode: MergeMode, taken: Set<string>): string {
  const saved = elements.get(root);
  if (isColumn(saved)) {
    elements.set(root, { ...saved, children: joined(saved.children, top, mode) });
    return root;
  }
  const newRoot = elements.has('root') ? freeName('root', taken) : 'root';
  elements.set(newRoot, { type: 'Stack', props: { direction: 'vertical' }, children: joined([root], top, mode) });
  return newRoot;
}

const isColumn = (element: ReportElement | undefined): element is Extract<Container, { type: 'Stack' }> =>
  element?.type === 'Stack' && (element.props.direction ?? 'vertical') === 'vertical';

const isContainer = (element: ReportElement): element is Container =>
  element.type === 'Stack' || element.type === 'ReportCard';

const eventIdsOf = (element: ReportElement): string[] =>
  element.type === 'EventTable' ? element.props.rows.map(({ id }) => id) : [];

const joined = <Item>(saved: readonly Item[], added: readonly Item[], mode: MergeMode): Item[] =>
  mode === 'append' ? [...saved, ...added] : [...added, ...saved];

/** The saved table with the rows of the other one, or nothing when they are not tables of one kind. */
function withRows(saved: ReportElement | undefined, added: ReportElement, mode: MergeMode): ReportElement | undefined {
  const join = <Row extends { id: string }>(rows: readonly Row[], news: readonly Row[]) => {
    const replaced = new Set(news.map(({ id }) => id));
    const kept = rows.filter(({ id }) => !replaced.has(id));
    return joined(kept, news, mode);
  };
  if (saved?.type === 'EventTable' && added.type === 'EventTable') {
    return { ...saved, props: { rows: join(saved.props.rows, added.props.rows) } };
  }
  if (saved?.type !== 'DataTable' || added.type !== 'DataTable') return undefined;
  const [columns, others] = [saved, added].map(({ props }) => JSON.stringify(props.columns.map(({ key }) => key)));
  if (columns !== others) return undefined;
  return { ...saved, props: { ...saved.props, rows: join(saved.props.rows, added.props.rows) } };
}

/** Takes out the containers whose tables have all gone into saved ones, and those that held only such. */
function removeEmptied(elements: Elements, kept: ReadonlySet<string>): void {
  const isEmptied = ([key, element]: [string, ReportElement]) =>
    isContainer(element) && element.children.length === 0 && !kept.has(key);
  for (let emptied = [...elements].filter(isEmptied); emptied.length > 0; emptied = [...elements].filter(isEmptied)) {
    const gone = new Set(emptied.map(([key]) => key));
    for (const [key, element] of elements) {
      if (gone.has(key)) elements.delete(key);
      else if (isContainer(element)) {
        elements.set(key, { ...element, children: element.children.filter((child) => !gone.has(child)) });
      }
    }
  }
}

function removeUnreachable(elements: Elements, root: string): void {
  const reached = new Set([root]);
  for (const key of reached) for (const child of elements.get(key)?.children ?? []) reached.add(child);
  for (const key of elements.keys()) if (!reached.has(key)) elements.delete(key);
}
