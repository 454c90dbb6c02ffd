import { sha256 } from '../../../kernel/json.js';
import type { SyslogEvent } from '../analysis/event.js';
import type { TimeRecord } from '../analysis/event-times.js';
import type { Attributes } from '../catalogue/pattern.js';
import { isNoRawServiceEvent, isUnmatchedServiceExitIndication } from '../coverage/event-classes.js';
import type { KeptRun } from '../run/kept-run.js';

/** An event as the history keeps it, without its text. */
export interface StructuredEvent {
  readonly eventId: string;
  readonly eventType: string | null;
  readonly classification: SyslogEvent['classification'];
  readonly source: { readonly hostname: string | null; readonly embeddedSource: string | null };
  readonly time: TimeRecord;
  readonly attributes: Attributes;
  readonly patternIds: readonly string[];
}

/** What is retained, and what services and sign-ins did, retained or not. */
export const structuredHistory = (run: KeptRun, retained: ReadonlySet<string>): StructuredEvent[] =>
  run.analysis.events
    .filter((event) => isNoRawServiceEvent(event) || retained.has(event.id))
    .map((event) => ({
      eventId: event.id,
      eventType: event.eventType ?? null,
      classification: event.classification,
      source: { hostname: event.hostname ?? null, embeddedSource: event.embeddedSource ?? null },
      time: run.timeOf(event),
      attributes: isUnmatchedServiceExitIndication(event) ? digestOf(event) : event.attributes,
      patternIds: event.ruleMatches.map(({ id }) => id),
    }));

/** No rule says what is in such a message, so nothing of it is shown. */
const digestOf = ({ message }: SyslogEvent): Attributes => ({
  app: 'service_inactive',
  exitWording: 'true',
  messageSha256: sha256(message),
});
