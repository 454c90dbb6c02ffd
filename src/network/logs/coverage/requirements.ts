import type { SyslogCandidate } from '../analysis/candidates.js';
import type { SyslogEvent } from '../analysis/event.js';
import { isChange, type StateLinks } from '../analysis/event-times.js';
import { isSemanticAggregate } from './event-classes.js';

type Reason =
  | 'pattern-decision'
  | 'candidate-representative'
  | 'parse-failure'
  | 'recognized-aggregate-eligible'
  | 'severity-error-or-higher'
  | 'root-exit'
  | 'root-shutdown'
  | 'root-shutdown-imminent'
  | 'device-availability'
  | 'state-change'
  | 'state-change-context';

/** What a review has to judge before it is complete. */
export interface CoverageRequirement {
  /** The id of the event or the candidate. */
  readonly id: string;
  readonly kind: 'event' | 'candidate';
  readonly reasons: readonly Reason[];
  /** The event cannot be discarded. */
  readonly mustRetain: boolean;
}

const REPRESENTATIVES = 2;
export const representativesOf = ({ members }: SyslogCandidate): readonly SyslogEvent[] =>
  members.slice(0, REPRESENTATIVES);

export type Requirements = ReadonlyMap<SyslogEvent | SyslogCandidate, CoverageRequirement>;

/** Candidates with their first events come first, then events in their order. */
export function coverageRequirements(
  events: readonly SyslogEvent[],
  candidates: readonly SyslogCandidate[],
  links: StateLinks,
): Requirements {
  const found = new Map<SyslogEvent | SyslogCandidate, CoverageRequirement>();
  const require = (event: SyslogEvent, reason: Reason, mustRetain = false) => {
    const known = found.get(event);
    found.set(event, {
      id: event.id,
      kind: 'event',
      reasons: known ? [...new Set([...known.reasons, reason])] : [reason],
      mustRetain: mustRetain || (known?.mustRetain ?? false),
    });
  };

  for (const candidate of candidates) {
    found.set(candidate, { id: candidate.id, kind: 'candidate', reasons: ['pattern-decision'], mustRetain: false });
    for (const event of representativesOf(candidate)) require(event, 'candidate-representative');
  }
  for (const event of events) {
    if (event.parseState === 'invalid') require(event, 'parse-failure');
    if ((event.severity ?? 7) <= 3) {
      if (isSemanticAggregate(event)) require(event, 'recognized-aggregate-eligible');
      else require(event, 'severity-error-or-higher', true);
    }
    const ofRoot = event.attributes.service === 'root' && rootReason(event);
    if (ofRoot) require(event, ofRoot, true);
    if (event.eventType === 'device.availability_changed') require(event, 'device-availability', true);
    const link = links.get(event);
    if (isChange(event, link)) {
      require(link.previous, 'state-change-context', true);
      require(event, 'state-change', true);
    }
  }
  return found;
}

const IMMINENT_MINUTES = 10;

function rootReason({ eventType, attributes: { minutes = '' } }: SyslogEvent): Reason | undefined {
  if (eventType === 'service.exited') return 'root-exit';
  if (eventType === 'license.shutdown') return 'root-shutdown';
  const isImminent = minutes.trim() !== '' && Number(minutes) <= IMMINENT_MINUTES;
  return eventType === 'license.shutdown_pending' && isImminent ? 'root-shutdown-imminent' : undefined;
}
