import type { CoverageSummary, ScriptMetrics } from '../../../contracts/network/syslog-analysis.js';
import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import type { PatternDecision, SyslogSaveResponse, SyslogSaveSchema } from '../../../contracts/network/syslog-save.js';
import type { SyslogEvent } from '../analysis/event.js';
import type { TimeRecord } from '../analysis/event-times.js';
import type { EvidenceJudgment } from '../coverage/coverage-state.js';
import type { ObservationGroup } from '../observations/observation-groups.js';

/** A decision with what it was made on. */
export interface SavedDecision extends PatternDecision {
  readonly basis: string;
  readonly count: number;
  readonly source: string;
  readonly timeBasis: string;
}

/** Whether a decision about a candidate asks for a rule. */
export const proposes = (decision: string): boolean => decision === 'propose' || decision === 'extend';

/** An event as it was, behind the judgment that keeps it. */
export type EvidenceEntry = EvidenceJudgment & ReturnType<typeof sourceRecord>;

export const sourceRecord = (event: SyslogEvent, time: TimeRecord) => ({
  raw: event.raw,
  eventType: event.eventType ?? null,
  classification: event.classification,
  attributes: event.attributes,
  time,
  ruleMatches: event.ruleMatches,
});

/** Who saved a review. */
export type Attribution =
  | { readonly source: 'agent'; readonly agentId: string; readonly executionId: string }
  | { readonly source: 'user'; readonly agentId: null; readonly executionId: null };

/** The sections that move into files of their own when the document is long. */
export interface ReviewSections {
  readonly evidence: readonly EvidenceEntry[];
  readonly retentionDecisions: readonly EvidenceJudgment[];
  readonly candidateDecisions: readonly SavedDecision[];
  /** All events of a collected batch in short; null unless its review is complete. */
  readonly observationGroups: readonly ObservationGroup[] | null;
}

/** What is kept of a review. Others read these files, so names and order of the fields stay. */
export interface ReviewDocument extends ReviewSections {
  readonly schemaVersion: 5;
  readonly collection?: SyslogCollectionSchema;
  readonly runId: string;
  readonly status: SyslogSaveResponse['status'];
  readonly coverage: CoverageSummary;
  readonly sourceId: string;
  readonly libraryVersion: string;
  readonly disposition: {
    readonly inputEvents: number;
    readonly retainedEvents: number;
    readonly unselectedEvents: number;
    readonly automaticPatternActivation: false;
  };
  readonly aggregateCounts: Readonly<Record<string, number>>;
  readonly structuredEventCount: number;
  readonly structuredEventQuery: { readonly operation: 'syslog.history.query'; readonly sourceId: string };
  readonly classifications: Readonly<Record<SyslogEvent['classification'], number>>;
  readonly scriptMetrics: ScriptMetrics;
  readonly groupDecisions: SyslogSaveSchema['groups'];
  readonly limitations: readonly string[];
}

export const reviewLimitations = [
  'Selected and pending originals retained. Coverage is policy obligations, not all anomalies or collection completeness. Candidate review covers at most two representative events per group; no rate detection.',
  'Unknown source time establishes file order only; never infer seconds or causality from outer timestamps.',
  'Pattern recommendations and retention decisions are independent; this save operation activates no rules.',
];
