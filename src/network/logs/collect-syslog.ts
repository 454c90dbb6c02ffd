import { randomUUID } from 'node:crypto';
import type { VopraAdapter } from '../../connections/service.js';
import type { SyslogCollectionSchema, SyslogCollectSchema } from '../../contracts/network/syslog-collection.js';
import { sha256 } from '../../kernel/json.js';
import { collectionText } from '../collecting/collection-text.js';
import { requireSameSession, signedInSession } from '../collecting/vopra-session.js';
import { MAX_INPUT_BYTES } from './analysis/analyse.js';

/** What the vopra service has given, and the record of it. */
export interface Collected {
  readonly text: string;
  readonly collection: SyslogCollectionSchema;
}

const limitations = [
  'Collection time records when the application acquired this batch, not when its events occurred. Repeated batches can contain the same events.',
  'The server may omit malformed records. A record limit bounds the returned sample; neither ordering nor complete interval coverage is guaranteed.',
  'API Timestamp may contain a server-inferred year/timezone. Only an explicit embedded message timestamp supports event chronology.',
  'Retained raw values are decoded API records, not original wire syslog lines. Overlapping windows may repeat observations.',
];

/** Acquires one batch, for as long as the same person is signed in. */
export async function collectSyslog(
  vopra: VopraAdapter,
  input: SyslogCollectSchema,
  signal: AbortSignal,
): Promise<Collected> {
  const startedAt = new Date().toISOString();
  const session = await signedInSession(vopra, signal);
  const { args, ...asked } = 'limit' in input ? latest(input.limit) : windowOf(input);
  const text = await collectionText(vopra.commands, signal, ['syslog', 'list', ...args], MAX_INPUT_BYTES);
  await requireSameSession(vopra, session, signal);
  if (signal.aborted) throw new Error('The collection was stopped.');

  const sourceRootId = `vopra:${sha256(session.rootUrl).slice(0, 32)}`;
  return {
    text,
    collection: {
      sourceId: `syslog-${sha256(`${sourceRootId}\n${randomUUID()}`).slice(0, 40)}`,
      sourceRootId,
      startedAt,
      completedAt: new Date().toISOString(),
      ...asked,
      sha256: sha256(text),
      bytes: Buffer.byteLength(text),
      format: 'decoded-api-json',
      sourceCoverage: 'unknown',
      limitations,
    },
  };
}

const listing = (count: number): string[] => ['--number', String(count), '--format', 'json'];

const latest = (limit: number) => ({
  args: listing(limit),
  recordLimit: limit,
  timeBasis: 'collection-time' as const,
});

/** The server filters by its own clock, which can tell only windows in which that clock is not changed. */
function windowOf({ start, end, timeZone }: Extract<SyslogCollectSchema, { start: string }>) {
  const [from, to] = [Date.parse(start), Date.parse(end)];
  const [filterStart, filterEnd] = [filterTime(from, timeZone), filterTime(to, timeZone)];
  const shown = (text: string) => Date.parse(`${text.replaceAll('/', '-').replace(' ', 'T')}Z`) / 1_000;
  const seconds = Math.floor(to / 1_000) - Math.floor(from / 1_000);
  if (filterStart >= filterEnd || shown(filterEnd) - shown(filterStart) !== seconds) {
    throw new Error(`The clock of ${timeZone} cannot tell this window.`);
  }
  return {
    args: [...listing(-1), '--start', filterStart, '--end', filterEnd],
    requestedStart: start,
    requestedEnd: end,
    timeZone,
    filterStart,
    filterEnd,
  };
}

/** What a clock in the zone shows, as the device tool wants it: `2024/05/02 07:30:00`. */
function filterTime(instant: number, timeZone: string): string {
  const digits = '2-digit';
  const format = new Intl.DateTimeFormat('en-US', {
    year: 'numeric',
    month: digits,
    day: digits,
    hour: digits,
    minute: digits,
    second: digits,
    hourCycle: 'h23',
    calendar: 'gregory',
    numberingSystem: 'latn',
    timeZone,
  });
  const parts = new Map(format.formatToParts(instant).map(({ type, value }) => [type, value]));
  const join = (separator: string, ...types: Intl.DateTimeFormatPartTypes[]) =>
    types.map((type) => parts.get(type)).join(separator);
  return `${join('/', 'year', 'month', 'day')} ${join(':', 'hour', 'minute', 'second')}`;
}
