import type { SyslogEvent } from '../analysis/event.js';

/** What services and people do all day: indexed without the original text. */
const noRawTypes = new Set([
  'service.availability_changed',
  'service.start_requested',
  'security.authentication.succeeded',
]);

/** Notices that say the same however severe their sender calls them. */
const aggregateEligible = new Set([
  'software.update_available',
  'license.load_failed',
  'license.identity_missing',
  'license.load_started',
]);

/** A program tells of its end in words that no rule knows. */
export const isUnmatchedServiceExitIndication = ({ classification, app, message }: SyslogEvent): boolean =>
  classification === 'unmatched' && app === 'service_inactive' && tellsOfExit(message);

/** "exiting" and later on the same line "service", each a word of its own. */
const tellsOfExit = (message: string): boolean =>
  message.split(/[\r\n\u2028\u2029]/).some((line) => {
    const [exiting] = line.matchAll(/\bexiting\b/gi);
    return exiting !== undefined && /\bservice\b/i.test(line.slice(exiting.index + exiting[0].length));
  });

export const isNoRawServiceEvent = (event: SyslogEvent): boolean =>
  noRawTypes.has(event.eventType ?? '') ||
  (event.eventType === 'service.exited' && event.attributes.service !== 'root') ||
  isUnmatchedServiceExitIndication(event);

export const isSemanticAggregate = (event: SyslogEvent): boolean =>
  aggregateEligible.has(event.eventType ?? '') || isNoRawServiceEvent(event);
