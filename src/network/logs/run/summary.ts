import type { ScriptMetrics, SyslogAnalysisReply } from '../../../contracts/network/syslog-analysis.js';
import type { SyslogAnalysis } from '../analysis/analyse.js';
import type { SyslogEvent } from '../analysis/event.js';

export interface RunSummary {
  readonly sourceId: string;
  readonly libraryVersion: string;
  readonly counts: SyslogAnalysisReply['summary'];
}

export function summarize({ events, candidates, sourceId, libraryVersion }: SyslogAnalysis): RunSummary {
  const classifications = { matched: 0, unmatched: 0, partial: 0, ambiguous: 0 };
  const eventTypes = new Map<string, number>();
  let parsed = 0;
  for (const { parseState, classification, eventType } of events) {
    if (parseState === 'parsed') parsed++;
    classifications[classification]++;
    if (eventType !== undefined) eventTypes.set(eventType, (eventTypes.get(eventType) ?? 0) + 1);
  }
  return {
    sourceId,
    libraryVersion,
    counts: {
      nonblankLines: events.length,
      parsed,
      invalid: events.length - parsed,
      classifications,
      eventTypes: Object.fromEntries(eventTypes),
      candidateCount: candidates.length,
      modelCalls: 0,
      scriptMetrics: scriptMetrics(events),
    },
  };
}

function scriptMetrics(events: readonly SyslogEvent[]): ScriptMetrics {
  const classified = events.filter(
    ({ parseState, classification }) => parseState === 'parsed' && classification === 'matched',
  ).length;
  return {
    inputEvents: events.length,
    scriptClassifiedEvents: classified,
    unresolvedEvents: events.length - classified,
    scriptCoverage: events.length === 0 ? null : classified / events.length,
    modelCalls: 0,
  };
}
