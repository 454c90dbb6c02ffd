import { z } from 'zod';
import { TimeZoneSchema } from '../schedules/time-zone.js';
import { InstantSchema, lastsAtMostADay } from './interval.js';

/** A window by the clock of the server, which the device tool filters with. */
export const LegacySyslogCollectSchema = z
  .strictObject({ start: InstantSchema, end: InstantSchema, timeZone: TimeZoneSchema })
  .refine(({ start, end }) => lastsAtMostADay(start, end), 'Use an increasing window of at most 24 hours');
export type LegacySyslogCollectSchema = z.output<typeof LegacySyslogCollectSchema>;

export const SyslogCollectSchema = z.union([
  z.strictObject({ limit: z.int().min(1).max(10_000).default(1_000) }),
  LegacySyslogCollectSchema,
]);
export type SyslogCollectSchema = z.output<typeof SyslogCollectSchema>;

/** One acquisition of log records, which goes with them wherever they are kept. */
export const SyslogCollectionSchema = z.object({
  /** Differs for each acquisition, whatever it brought. */
  sourceId: z.string(),
  /** Names the root service, always in the same way. */
  sourceRootId: z.string(),
  startedAt: z.string(),
  completedAt: z.string(),
  requestedStart: z.string().optional(),
  requestedEnd: z.string().optional(),
  timeZone: z.string().optional(),
  filterStart: z.string().optional(),
  filterEnd: z.string().optional(),
  recordLimit: z.number().optional(),
  timeBasis: z.literal('collection-time').optional(),
  /** Of the collected text, like `bytes`. */
  sha256: z.string(),
  bytes: z.number(),
  format: z.literal('decoded-api-json'),
  sourceCoverage: z.literal('unknown'),
  limitations: z.array(z.string()),
});
export type SyslogCollectionSchema = z.output<typeof SyslogCollectionSchema>;
