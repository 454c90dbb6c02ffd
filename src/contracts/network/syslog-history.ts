import { z } from 'zod';
import { text } from '../text.js';
import { InstantSchema, lastsAtMostADay } from './interval.js';
import { IdentifierSchema, texts } from './syslog-analysis.js';

const pageEnd = { nextCursor: z.string().nullable(), complete: z.boolean() };

export const SyslogHistoryQuerySchema = z.strictObject({
  sourceId: IdentifierSchema.optional(),
  eventType: text(1, 100).optional(),
  service: text(1, 160).optional(),
  hostname: text(1, 160).optional(),
  interface: text(1, 160).optional(),
  eventId: IdentifierSchema.optional(),
  timeField: z.enum(['savedAt', 'collectedAt', 'eventTime']).optional(),
  since: InstantSchema.optional(),
  until: InstantSchema.optional(),
  cursor: text(1, 300).optional(),
  limit: z.int().min(1).max(8).default(8),
});
export type SyslogHistoryQuerySchema = z.output<typeof SyslogHistoryQuerySchema>;

export const SyslogHistoryReadSchema = z.strictObject({ eventId: IdentifierSchema, cursor: text(1, 300).optional() });
export type SyslogHistoryReadSchema = z.output<typeof SyslogHistoryReadSchema>;

/** The exact request that goes on. */
const next = <Id extends string, Input extends z.ZodType>(operation: Id, input: Input) =>
  z.object({ operation: z.literal(operation), input }).nullable();
const historyReadMore = next('syslog.history.read', SyslogHistoryReadSchema);

const HistoryItem = z.object({
  eventId: IdentifierSchema,
  sourceId: IdentifierSchema,
  line: z.number(),
  savedAt: z.string(),
  collectedAt: z.string().nullable(),
  /** Of the event that was saved, when this row stands for a batch with the same content. */
  canonicalEventId: IdentifierSchema.optional(),
  eventType: z.string().nullable().optional(),
  libraryVersion: z.string().optional(),
  classification: z.string().optional(),
  source: z.object({ hostname: z.string().nullable(), embeddedSource: z.string().nullable() }).optional(),
  time: texts.optional(),
  attributes: texts.optional(),
  patternIds: z.array(z.string()).optional(),
  dataComplete: z.boolean(),
  omittedFields: z.array(z.string()),
  more: historyReadMore,
});

export const SyslogHistoryQueryResponse = z.strictObject({
  /** Null on the pages that a cursor leads to. */
  total: z.number().nullable(),
  items: z.array(HistoryItem),
  ...pageEnd,
  timeBasis: z.string(),
  more: next('syslog.history.query', SyslogHistoryQuerySchema),
});
export type SyslogHistoryQueryResponse = z.output<typeof SyslogHistoryQueryResponse>;

export const SyslogHistoryReadResponse = z.strictObject({
  eventId: IdentifierSchema,
  content: z.string(),
  /** Of the whole text, like `totalBytes`. */
  sha256: z.string(),
  totalBytes: z.number(),
  ...pageEnd,
  more: historyReadMore,
});
export type SyslogHistoryReadResponse = z.output<typeof SyslogHistoryReadResponse>;

export const WindowQuery = z
  .strictObject({
    since: InstantSchema,
    until: InstantSchema,
    cursor: text(0, 300).optional(),
    limit: z.int().min(1).max(4).default(4),
  })
  .refine(({ since, until }) => lastsAtMostADay(since, until), 'Use an increasing interval of at most 24 hours');
export type WindowQuery = z.output<typeof WindowQuery>;

const range = z.object({ min: z.number(), max: z.number() });
/** What the batches of half an hour say of one kind of event. */
const WindowRow = z.object({
  groupId: z.string(),
  windowStart: z.string(),
  windowEnd: z.string(),
  sourceRootId: z.string().optional(),
  hostname: z.string().nullable().optional(),
  embeddedSource: z.string().nullable().optional(),
  app: z.string().nullable().optional(),
  severity: z.number().nullable(),
  eventType: z.string().nullable().optional(),
  classification: z.string(),
  libraryVersion: z.string(),
  attributes: texts.optional(),
  observedBatches: z.number(),
  availableBatches: z.number(),
  countRange: range,
  firstCollectedAt: z.string(),
  lastCollectedAt: z.string(),
  continuedFromPreviousWindow: z.boolean().nullable(),
  explicitChangeCountRange: range,
  references: z.array(
    z.object({
      sourceId: z.string(),
      collectedAt: z.string(),
      count: z.number(),
      path: z.string(),
      eventIds: z.array(z.string()),
    }),
  ),
  referencesComplete: z.boolean(),
  omittedFields: z.array(z.string()),
});
export type WindowRow = z.output<typeof WindowRow>;

export const WindowResponse = z.strictObject({
  windowMinutes: z.literal(30),
  timeBasis: z.literal('collection-time'),
  total: z.number(),
  coverage: z.object({
    completedBatches: z.number(),
    summarizedBatches: z.number(),
    unavailableBatches: z.number(),
  }),
  items: z.array(WindowRow),
  ...pageEnd,
  more: next('syslog.history.summary', WindowQuery),
  limitations: z.array(z.string()),
});
export type WindowResponse = z.output<typeof WindowResponse>;

export const SyslogEvidenceReadSchema = z.strictObject({
  path: z.string().min(1),
  offset: z.int().min(0).optional(),
  expectedHash: z.string().optional(),
});
export type SyslogEvidenceReadSchema = z.output<typeof SyslogEvidenceReadSchema>;

export const SyslogEvidencePage = z.strictObject({
  path: z.string(),
  text: z.string(),
  /** Of the whole file. */
  sha256: z.string(),
  complete: z.boolean(),
  nextOffset: z.number().nullable(),
});
export type SyslogEvidencePage = z.output<typeof SyslogEvidencePage>;
