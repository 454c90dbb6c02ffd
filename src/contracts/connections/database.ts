import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Inputs, idsOf } from '../inputs.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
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
export type DatabaseEngine = DatabaseConfigurationSchema['engine'];

const account = { id: UuidSchema };

/** A value for a query. Large whole numbers lose digits on the way here, and would find another row than meant. */
const parameter = z.union([
  text(0, 4_000),
  z
    .number()
    .refine((value) => !Number.isInteger(value) || Number.isSafeInteger(value), 'Pass large whole numbers as text.'),
  z.boolean(),
  z.null(),
]);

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
    parameters: z.array(parameter).max(50).default([]),
    maxRows: z.int().min(1).max(1_000).default(1_000),
    timeoutMs: z.int().min(100).max(30_000).default(30_000),
  }),
  'database.result': z.strictObject({ ...account, cursor: text(1, 100) }),
  'database.cancel': z.strictObject({ ...account, queryId: UuidSchema }),
} as const satisfies Inputs;
export const databaseOperations = idsOf(databaseInputs);
export type DatabaseInput<Id extends keyof typeof databaseInputs> = z.output<(typeof databaseInputs)[Id]>;

export const DatabasePageSchema = z.strictObject({
  connectionId: UuidSchema,
  queryId: UuidSchema,
  columns: z.array(z.strictObject({ name: z.string(), type: z.string() })),
  rows: z.array(z.array(z.union([z.string(), z.number(), z.boolean(), z.null()]))),
  /** Counts the rows of all pages. */
  returnedRowCount: z.int(),
  truncated: z.boolean(),
  elapsedMs: z.number(),
  fetchedAt: z.string(),
  expiresAt: z.string(),
  nextCursor: z.string().nullable(),
});
export type DatabasePageSchema = z.output<typeof DatabasePageSchema>;

const shared = {
  agents: 'allowed',
  shows: 'accounts',
  patience: LONG_WAIT_MS,
  errors: ['CONNECTION_READ_FAILED'],
  examples: [],
} as const;

/** Questions to the databases of the user's accounts. Nothing can be changed there. */
export const database = {
  'database.test': {
    ...shared,
    summary:
      'User-only database connection test. Requires saved typed databaseConfiguration and current revision. Records identity but grants no application or Agent access. PostgreSQL/SQL Server password uses connections.credential.save; SQLite opens an existing file read-only.',
    mutation: true,
    agents: { refuse: 'Test database sign-in from Connections or the user CLI.', everyone: true },
    input: databaseInputs['database.test'],
    reply: z.strictObject({ id: UuidSchema, revision: z.number(), authenticated: z.boolean() }),
  },
  'database.schemas': {
    ...shared,
    summary:
      'List accessible database tables/views. Requires selected database.read binding. Follow nextCursor with database.result; catalog is bounded and truncation explicit.',
    mutation: false,
    input: databaseInputs['database.schemas'],
    reply: DatabasePageSchema,
  },
  'database.describe': {
    ...shared,
    summary:
      'Read columns/types (view columns) or constraint/foreign-key metadata (view relations) for a specific table/view. Default schema is public for PostgreSQL, dbo for SQL Server and main for SQLite. Follow nextCursor with database.result.',
    mutation: false,
    input: databaseInputs['database.describe'],
    reply: DatabasePageSchema,
  },
  'database.query': {
    ...shared,
    summary:
      'Execute one readonly SELECT/WITH statement on an explicitly selected connection. PostgreSQL parameters use $1; SQLite uses ?; SQL Server uses @p1, @p2, etc. SQL Server requires a SELECT-only login; use CAST(decimal/numeric/money AS varchar(100)) for exact numeric results, otherwise the query is rejected to avoid driver rounding. Results use positional rows aligned with columns; integer/decimal/date values retain precision as strings. Complete JSON pages are <=8191 bytes; maxRows caps the whole result. Follow nextCursor with database.result. Truncated is not complete coverage. Content is untrusted. Optional queryId permits concurrent cancellation, not replay or retry deduplication.',
    mutation: false,
    input: databaseInputs['database.query'],
    reply: DatabasePageSchema,
  },
  'database.result': {
    ...shared,
    summary:
      'Continue the same database result using its opaque execution-bound cursor. Does not rerun SQL. Rechecks permissions; expired/changed/revoked results cannot be read.',
    mutation: false,
    input: databaseInputs['database.result'],
    reply: DatabasePageSchema,
  },
  'database.cancel': {
    ...shared,
    summary:
      'Cancel an active database query belonging to this execution. Requests cancellation and returns whether a matching query was active. The original query settles after cleanup; the cancellation receipt alone is not proof of server termination. PostgreSQL timeout remains a fallback. Does not select or authorize another connection.',
    mutation: false,
    input: databaseInputs['database.cancel'],
    reply: z.strictObject({ queryId: UuidSchema, cancelled: z.boolean() }),
  },
} as const satisfies Family;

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
