import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Inputs, idsOf } from '../inputs.js';
import { HostSchema, PortSchema } from '../server-address.js';
import { text } from '../text.js';

const name = text(1, 128);
const server = (port: number) => ({
  host: HostSchema,
  port: PortSchema.default(port),
  database: name,
  username: name,
  tls: z.enum(['verify-full', 'disable']).default('verify-full'),
  ca: text(0, 4_000).optional(),
});

export const DatabaseConfigurationSchema = z.discriminatedUnion('engine', [
  z.strictObject({ engine: z.literal('postgresql'), ...server(5432) }),
  z.strictObject({ engine: z.literal('mssql'), ...server(1433) }),
  z.strictObject({ engine: z.literal('sqlite'), path: text(1, 1_000) }),
]);
export type DatabaseConfigurationSchema = z.output<typeof DatabaseConfigurationSchema>;

const account = { id: UuidSchema };

export const databaseInputs = {
  'database.test': z.strictObject({ ...account, expectedRevision: z.int().min(1) }),
  'database.schemas': z.strictObject(account),
  'database.describe': z.strictObject({
    ...account,
    schema: name.optional(),
    table: name,
    view: z.enum(['columns', 'relations']).default('columns'),
  }),
  'database.query': z.strictObject({
    ...account,
    /** Chosen by callers that may want to cancel the query. */
    queryId: UuidSchema.optional(),
    sql: text(1, 6_000),
    parameters: z
      .array(z.union([text(0, 4_000), z.number(), z.boolean(), z.null()]))
      .max(50)
      .default([]),
    maxRows: z.int().min(1).max(1_000).default(1_000),
    timeoutMs: z.int().min(100).max(30_000).default(30_000),
  }),
  'database.result': z.strictObject({ ...account, cursor: text(1, 100) }),
  'database.cancel': z.strictObject({ ...account, queryId: UuidSchema }),
} as const satisfies Inputs;
export const databaseOperations = idsOf(databaseInputs);

export const DatabasePageSchema = z.strictObject({
  connectionId: UuidSchema,
  queryId: UuidSchema,
  columns: z.array(z.strictObject({ name: z.string(), type: z.string() })),
  rows: z.array(z.array(z.union([z.string(), z.number(), z.boolean(), z.null()]))),
  /** Over all pages. */
  returnedRowCount: z.int(),
  truncated: z.boolean(),
  elapsedMs: z.number(),
  fetchedAt: z.string(),
  expiresAt: z.string(),
  nextCursor: z.string().nullable(),
});
export type DatabasePageSchema = z.output<typeof DatabasePageSchema>;

const sqlConnector = (id: string, label: string) => ({
  id,
  pluginId: 'sql-databases',
  version: '1',
  label,
  capabilities: [
    {
      id: 'database.read',
      label: 'Read database schema and query data',
      requiredScopes: ['database.read'],
      access: 'read' as const,
    },
  ],
});
export const databaseConnectors = [
  sqlConnector('sql-postgresql', 'PostgreSQL'),
  sqlConnector('sql-sqlite', 'SQLite'),
  sqlConnector('sql-mssql', 'Microsoft SQL Server'),
];
export const isDatabaseConnector = (id: string): boolean => databaseConnectors.some((known) => known.id === id);
