import { hasRepeats } from '../../../contracts/identifiers.js';
import type { SyslogSelectReply, SyslogSelectSchema } from '../../../contracts/network/syslog-analysis.js';
import { jsonBytes } from '../../../contracts/request.js';
import { refused } from '../../refusal.js';
import { proposes, sourceRecord } from '../saving/document.js';
import type { KeptRun } from './kept-run.js';

const MAX_UNITS = 3_500;
const MAX_BYTES = 7_000;

/** A small document of selected events, which is kept nowhere. */
export function selectEvidence(
  run: KeptRun,
  { evidence, decisions }: SyslogSelectSchema,
): Omit<SyslogSelectReply, 'suggestedPath'> {
  if (evidence.length + decisions.length === 0) throw refused('Select evidence or provide a candidate decision.');
  if (hasRepeats(evidence.map(({ eventId }) => eventId))) throw refused('Duplicate evidence IDs.');
  const selected = evidence.map((given) => {
    const event = run.event(given.eventId);
    if (!event) throw refused('Unknown evidence ID.');
    return { given, event };
  });
  if (hasRepeats(decisions.map(({ candidateId }) => candidateId))) {
    throw refused('Duplicate candidate decisions; record one judgment per document.');
  }
  for (const { candidateId, decision, proposedEventType, proposal } of decisions) {
    const candidate = run.candidate(candidateId);
    if (!candidate) throw refused('Unknown candidate ID.');
    if (proposes(decision) && !(proposedEventType?.trim() && proposal?.trim())) {
      throw refused('Pattern recommendations need an event type and extraction/validation proposal.');
    }
    if (decision !== 'ignore' && !selected.some(({ event }) => candidate.members.includes(event))) {
      throw refused('Each candidate decision requires at least one selected source event.');
    }
  }

  const { sourceId, libraryVersion, counts } = run.summary;
  const retainedEvents = evidence.length;
  const unselectedEvents = counts.nonblankLines - retainedEvents;
  const content = JSON.stringify({
    schemaVersion: 1,
    sourceId,
    libraryVersion,
    disposition: {
      inputEvents: counts.nonblankLines,
      retainedEvents,
      unselectedEvents,
      automaticPatternActivation: false,
    },
    aggregateCounts: counts.eventTypes,
    evidence: selected.map(({ given, event }) => ({ ...given, ...sourceRecord(event, run.timeOf(event)) })),
    candidateDecisions: decisions,
    limitations: [
      'Selective evidence, not an archive; unselected originals are not in this document.',
      'Sample outer time lacks year/timezone; pattern membership is not anomaly or root cause.',
    ],
  });
  if (content.length > MAX_UNITS || jsonBytes({ content }) > MAX_BYTES) {
    throw refused(
      'Selected document exceeds output budget. Select fewer/shorter records and save separate evidence files; nothing was truncated.',
    );
  }
  return { content, retainedEvents, unselectedEvents, persisted: false };
}
