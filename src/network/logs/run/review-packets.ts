import type { ReviewPacket, SyslogReviewResponse } from '../../../contracts/network/syslog-analysis.js';
import { compareTexts } from '../../../kernel/collation.js';
import { sha256 } from '../../../kernel/json.js';
import { remembered } from '../../../kernel/remembered.js';
import { cutText } from '../../../kernel/text.js';
import type { SyslogCandidate } from '../analysis/candidates.js';
import type { SyslogEvent } from '../analysis/event.js';
import { isChange } from '../analysis/event-times.js';
import { representativesOf } from '../coverage/requirements.js';
import { cutValues } from '../reply-page.js';
import { type KeptRun, shortEvent } from './kept-run.js';
import { relatedPatterns } from './related-patterns.js';

const REVIEW_VERSION = '3';
const VALUE = 160;

/** What a reviewer of a candidate gets to see, and by what earlier decisions about it are found. */
export interface OpenPacket {
  readonly candidateId: string;
  readonly packet: Omit<ReviewPacket, 'priorDecision'>;
}

/** A part of the review, before it is known what was decided earlier. */
export interface ReviewPart
  extends Pick<
    SyslogReviewResponse,
    'libraryVersion' | 'total' | 'coverage' | 'observedChangeCount' | 'observations' | 'observationsComplete'
  > {
  readonly packets: OpenPacket[];
}

const OBSERVATIONS = 4;

export function reviewPart(run: KeptRun, offset: number, limit: number): ReviewPart {
  const { candidates, events, libraryVersion } = run.analysis;
  const changes = events.filter((event) => isChange(event, run.links.get(event)));
  return {
    libraryVersion,
    total: candidates.length,
    coverage: run.coverage.summary,
    observedChangeCount: changes.length,
    observationsComplete: changes.length <= OBSERVATIONS,
    observations: changes.slice(0, OBSERVATIONS).map((event) => observationOf(run, event)),
    packets: candidates
      .slice(offset, offset + limit)
      .map((candidate) => ({ candidateId: candidate.id, packet: packetOf(run, candidate) })),
  };
}

function observationOf(run: KeptRun, event: SyslogEvent): SyslogReviewResponse['observations'][number] {
  const time = run.shortTimeOf(event);
  const { interface: port = '', state = '' } = event.attributes;
  return {
    eventId: shortEvent(event),
    previousEventId: time.previousEventId ?? '',
    eventType: event.eventType ?? '',
    source: cutText(event.embeddedSource ?? event.hostname ?? 'unknown', { units: VALUE }),
    interface: port,
    state,
    time,
  };
}

function packetOf(run: KeptRun, candidate: SyslogCandidate): OpenPacket['packet'] {
  const candidateId = run.reference(candidate.id);
  const { source, reason, count, template, timeBasis } = candidate;
  return {
    candidateId,
    source,
    classification: reason,
    count,
    template: cutText(template, { units: 400 }),
    basis: reviewBasis(candidate),
    timeBasis,
    representatives: representativesOf(candidate).map((event) => {
      const message = cutText(event.message, { units: 450 });
      return {
        eventId: shortEvent(event),
        message,
        messageComplete: message === event.message,
        attributes: cutValues(event.attributes, VALUE),
        time: cutValues(run.shortTimeOf(event), VALUE),
      };
    }),
    related: relatedPatterns(candidate, run.analysis.catalog),
    detail: { operation: 'syslog.inspect', view: 'events', candidateId },
  };
}

/** Equal for the same evidence: what was once decided about it can be offered again. */
export const reviewBasis = remembered(({ source, id, count, timeBasis, members }: SyslogCandidate): string => {
  const times = new Map<string, number>();
  for (const { hostname, embeddedSource, priority, classification, message } of members) {
    const tuple = JSON.stringify([hostname, embeddedSource, priority, classification, message]);
    times.set(tuple, (times.get(tuple) ?? 0) + 1);
  }
  const tuples = [...times].sort(([left], [right]) => compareTexts(left, right));
  const evidence = tuples.flatMap(([tuple, count]) => Array<string>(count).fill(tuple)).join();
  const head = JSON.stringify([REVIEW_VERSION, source, id, count, timeBasis]).slice(0, -1);
  return sha256(`${head},[${evidence}]]`);
});
