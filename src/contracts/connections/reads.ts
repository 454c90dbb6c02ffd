import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { call, connectionErrors, exampleId } from './family.js';
import { ItemNumberSchema, RepositorySchema } from './github.js';
import { ConnectorParametersSchema } from './transport-definition.js';

const read = <Action extends string, Fields extends z.ZodRawShape>(action: Action, fields: Fields) =>
  z.strictObject({ id: UuidSchema, action: z.literal(action), ...fields });

const pages = { pageToken: text(1, 2_000).optional(), limit: z.int().min(1).max(25).default(10) };
const view = z
  .enum(['summary', 'text', 'full'])
  .default('text')
  .describe(
    'summary: headers and provider snippet for triage; text: bounded plain text, no duplicate native MIME/HTML; full: original MIME and extracted parts. Omitted bodies and truncated text are explicit.',
  );
const id = text(1, 500);
const time = z.iso.datetime({ offset: true });

/** One read of account data. Its fields keep this order: equal requests are known by their digest. */
export const ConnectionReadSchema = z.discriminatedUnion('action', [
  read('connector.read', {
    parameters: ConnectorParametersSchema.optional(),
    repository: RepositorySchema.optional(),
    operation: text(1, 40),
    number: ItemNumberSchema.optional(),
    pageToken: z
      .string()
      .regex(/^[1-9]\d{0,5}$/, 'Use a page number.')
      .optional(),
  }),
  read('gmail.search', { query: text(0, 1_000).default(''), ...pages }),
  read('gmail.message', { messageId: id, view }),
  read('gmail.thread', { threadId: id, view }),
  read('calendar.list', pages),
  read('calendar.events', {
    calendarId: id.default('primary'),
    query: text(0, 1_000).optional(),
    timeMin: time,
    timeMax: time,
    ...pages,
  }),
  read('drive.search', { query: text(0, 1_000).default('trashed = false'), ...pages }),
  read('drive.metadata', { fileId: id }),
  read('drive.content', { fileId: id }),
]);
export type ConnectionReadSchema = z.output<typeof ConnectionReadSchema>;
export type ReadAction = ConnectionReadSchema['action'];

/** The capability of the account that a read needs: "gmail.search" needs "gmail.read". */
export const readCapability = (action: string): string => `${action.replace(/\..*/s, '')}.read`;

export const ConnectionResultSchema = z.strictObject({ id: UuidSchema, cursor: text(1, 100) });
export type ConnectionResultSchema = z.output<typeof ConnectionResultSchema>;

export const ConnectionReadResultSchema = z.strictObject({
  connectionId: UuidSchema,
  action: z.string(),
  source: z.string(),
  fetchedAt: z.iso.datetime(),
  format: z.enum(['json', 'text']),
  content: z.string(),
  nextCursor: z.string().nullable(),
  /** The provider's own continuation, for another read. */
  nextPageToken: z.string().nullable(),
  completeness: z.enum(['more-content', 'partial', 'more-results', 'complete']),
  expiresAt: z.iso.datetime(),
});
export type ConnectionReadResultSchema = z.output<typeof ConnectionReadResultSchema>;

/** The data of accounts, page by page. */
export const connectionReads = {
  'connections.read': {
    summary: 'Read a declared operation from the selected connector. Follow returned cursors for additional content.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    patience: LONG_WAIT_MS,
    labels: ['Reading connected data…', 'Connected data read', 'Could not read connected data'],
    input: ConnectionReadSchema,
    reply: ConnectionReadResultSchema,
    errors: connectionErrors,
    examples: [call('connections.read', { id: exampleId.first, action: 'connector.read', operation: 'open-pulls' })],
  },
  'connections.result': {
    summary:
      'Read the next issued chunk of a short-lived connection result. Agent cursors belong to that exact execution/session/consent; cross-account or cross-execution reuse is refused. Does not fetch another provider page.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    input: ConnectionResultSchema,
    reply: ConnectionReadResultSchema,
    errors: connectionErrors,
    examples: [call('connections.result', { id: exampleId.first, cursor: `${exampleId.second}:3500` })],
  },
} as const satisfies Family;
