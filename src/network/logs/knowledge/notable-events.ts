import type { SeveritySchema } from '../../../contracts/ontology/ontology-inputs.js';
import { sha256 } from '../../../kernel/json.js';
import { cutText } from '../../../kernel/text.js';
import { embeddedMessage } from '../analysis/message-parts.js';
import type { EvidenceEntry } from '../saving/document.js';

/** What agents should know of the network beyond this log. */
export interface NotableEvent {
  /** The device that tells of it; without one, it is about the whole site. */
  readonly hostname?: string;
  /** Where the event tells its time: the same one comes again with every batch that still holds it. */
  readonly sourceEventId?: string;
  readonly eventType: string;
  readonly severity: SeveritySchema;
  readonly observedAt: string;
  readonly summary: string;
  readonly payload: Readonly<Record<string, string | number | null | string[]>>;
}

type Kept = Pick<EvidenceEntry, 'raw' | 'eventType' | 'attributes'>;

const MAX_SUMMARY = 1_000;

/** Outages of several devices at once, and what is severe or tells of a service; of each the latest. */
export function notableEvents(evidence: readonly Kept[], collectedAt: string): NotableEvent[] {
  const found = new Map<string, NotableEvent>();
  for (const kept of evidence) {
    const record = recordOf(kept);
    const [key, event] = (record.message && (outage(record, collectedAt) ?? notice(record, collectedAt))) || [];
    if (key === undefined || !event || event.observedAt <= (found.get(key)?.observedAt ?? '')) continue;
    found.set(key, { ...event, ...(record.time && { sourceEventId: sha256(`${key} ${record.time}`) }) });
  }
  return [...found.values()];
}

/**
 * The fields of a record by the names that the vopra service gives them. Everything else is a text. What the service only
 * passes on belongs to the switch that said it, and to its time.
 */
function recordOf({ raw, eventType, attributes }: Kept) {
  const record = parsed(raw);
  const textOf = (field: string) => (typeof record[field] === 'string' ? record[field] : undefined);
  const app = (textOf('Appname') ?? attributes.appname ?? attributes.service ?? '').trim();
  const message = (textOf('Message') ?? raw).trim();
  const { embeddedSource, embeddedTimestamp } = embeddedMessage(app, message) ?? {};
  return {
    eventType,
    app,
    hostname: embeddedSource ?? (textOf('Hostname') ?? attributes.hostname ?? '').trim(),
    message,
    severity: typeof record.Severity === 'number' ? record.Severity : null,
    time: momentOf(embeddedTimestamp ?? textOf('Timestamp')),
  };
}
type LogRecord = ReturnType<typeof recordOf>;
type Found = readonly [key: string, event: NotableEvent];

function parsed(raw: string): Readonly<Record<string, unknown>> {
  try {
    return Object(JSON.parse(raw));
  } catch {
    return {}; // a line of a file
  }
}

/** Which devices the service could not reach, in whatever order it names them. */
function outage({ app, hostname, message, time }: LogRecord, collectedAt: string): Found | undefined {
  const [, list] = /^devices offline:\s*(.+)$/i.exec(message) ?? [];
  if (list === undefined) return undefined;
  const named = list.split(',').map((device) => device.trim());
  const devices = named.filter((device) => device !== '').sort();
  const summary = `Simultaneous polling offline across ${devices.length} devices: ${devices.join(', ')} (${app}/${hostname}).`;
  return [
    `offline:${devices.join()}`,
    {
      eventType: 'interface.link_down',
      severity: devices.length > 1 ? 'critical' : 'warn',
      observedAt: time ?? collectedAt,
      summary: cutText(summary, { units: MAX_SUMMARY }),
      payload: { devices },
    },
  ];
}

function notice(
  { app, hostname, message, severity, eventType, time }: LogRecord,
  collectedAt: string,
): Found | undefined {
  const isSevere = severity !== null && severity <= 3 && app !== 'devicePolling';
  if (!isSevere && app !== 'AutoUpdateService' && app !== 'service_inactive') return undefined;
  const usualType = app === 'AutoUpdateService' ? 'snapshot.config_drift' : 'interface.link_down';
  return [
    `${app}:${hostname}:${message.slice(0, 120)}`,
    {
      ...(hostname && { hostname }),
      eventType: eventType ?? usualType,
      severity: severity !== null && severity <= 2 ? 'warn' : 'info',
      observedAt: time ?? collectedAt,
      summary: cutText(`[${app}/${hostname}] ${message}`, { units: MAX_SUMMARY }),
      payload: { appname: app, hostname, rawSeverity: severity },
    },
  ];
}

/** Without a year, a time would be taken for one of 2001; and some services write the year 1 where they know none. */
function momentOf(text = ''): string | undefined {
  const at = /(?<!\d)\d{4}(?!\d)/.test(text) ? Date.parse(text) : Number.NaN;
  return at > 0 ? new Date(at).toISOString() : undefined;
}
