import { createContext, use } from 'react';
import type { Bridge } from '../shared/bridge.js';
import type { PlacesOfMap } from './followups.js';
import type { PropsOf } from './props-of.js';
import type { TableModel } from './tables/table-model.js';

/** What the report offers to its elements. */
export interface ReportHost {
  api: Bridge;
  /** By the keys of their elements. */
  tables: ReadonlyMap<string, TableModel>;
  /** Each prepares a question for the person to review. */
  askAboutEvents(ids: readonly string[]): void;
  askAboutRows(ids: readonly string[], table: string): void;
  askAboutLocation(id: string, map: PlacesOfMap, intent?: 'add'): void;
  askAboutNode(id: string, graph: PropsOf<'FlowDiagram'>): void;
}
export const ReportHostContext = createContext<ReportHost | undefined>(undefined);

export function useReport(): ReportHost {
  const host = use(ReportHostContext);
  if (!host) throw new Error('This view belongs into a report.');
  return host;
}

/** The table that an element is bound to. Read it with `useStore`. */
export function useTable(key: string): TableModel {
  const model = useReport().tables.get(key);
  if (!model) throw new Error('Invalid table binding');
  return model;
}
