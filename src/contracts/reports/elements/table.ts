import { z } from 'zod';
import { textRecord } from '../text-record.js';
import { cell, label } from './values.js';

const column = z.strictObject({ key: label, label });
const row = z.strictObject({ id: label, values: textRecord(z.string(), cell) });

export const dataTableProps = z.strictObject({
  id: label,
  label,
  columns: z.array(column).min(1).max(20),
  rows: z.array(row).max(500),
  pageSize: z.int().min(1).max(25).default(10),
});
export type DataTableProps = z.output<typeof dataTableProps>;

export const filterProps = z.strictObject({
  table: label,
  fields: z.array(label).max(20),
  search: z.boolean().default(true),
});

export const actionBarProps = z.strictObject({ table: label });
