import type { z } from 'zod';
import type { OperationId } from './catalogue.js';

/** The input of each operation of a family. */
export type Inputs = { readonly [Id in OperationId]?: z.ZodType };

/** The operations of a family or of one of its tables, in their order. */
export const idsOf = <Table extends { readonly [Id in OperationId]?: unknown }>(table: Table) =>
  Object.keys(table) as (keyof Table & OperationId)[];
