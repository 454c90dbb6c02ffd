import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import type { SyslogSaveResponse, SyslogSaveSchema } from '../../../contracts/network/syslog-save.js';
import { refused } from '../../refusal.js';
import { coverageState, type EvidenceJudgment } from '../coverage/coverage-state.js';
import { type NotableEvent, notableEvents } from '../knowledge/notable-events.js';
import { observationGroups } from '../observations/observation-groups.js';
import type { KeptRun } from '../run/kept-run.js';
import { completeDecisions } from './complete-decisions.js';
import {
  type Attribution,
  type EvidenceEntry,
  type ReviewDocument,
  reviewLimitations,
  sourceRecord,
} from './document.js';
import { type EvidenceFile, evidenceFiles } from './evidence-parts.js';
import { mergeJudgments } from './merge-judgments.js';
import { structuredHistory } from './structured-history.js';

export interface SaveRequest {
  readonly input: SyslogSaveSchema;
  /** The path of the evidence. */
  readonly path: string;
  readonly attribution: Attribution;
  readonly collection: SyslogCollectionSchema | undefined;
}

/** A review that has passed every check. Nothing of it is written yet. */
export interface PreparedSave {
  readonly files: EvidenceFile[];
  /** JSON text, like the history: the host only passes them on. */
  readonly document: Uint8Array;
  readonly history: Uint8Array;
  readonly response: Omit<SyslogSaveResponse, 'path' | 'sha256'>;
  /** For the ontology. Of files that somebody looked at it hears nothing. */
  readonly notable: readonly NotableEvent[];
}

export function prepareSave(run: KeptRun, { input, path, attribution, collection }: SaveRequest): PreparedSave {
  const { judgments, decisions } = mergeJudgments(run, input);
  const coverage = coverageOf(run, input.finalize, judgments, decisions);
  const isPending = judgments.some(({ retentionDecision }) => retentionDecision === 'pending');
  const status = !input.finalize ? 'draft' : isPending ? 'needs-review' : 'complete';
  const evidence = retained(run, judgments);
  const history = status === 'complete' ? structuredHistory(run, new Set(evidence.map(({ eventId }) => eventId))) : [];
  const candidateDecisions = completeDecisions(run, decisions);

  const { analysis, links } = run;
  const { sourceId, libraryVersion, counts } = run.summary;
  const unselectedEvents = counts.nonblankLines - evidence.length;
  const document: ReviewDocument = {
    schemaVersion: 5,
    observationGroups:
      status === 'complete' && collection ? observationGroups(analysis.events, links, collection.sourceRootId) : null,
    ...(collection && { collection }),
    runId: input.runId,
    status,
    coverage,
    sourceId,
    libraryVersion,
    disposition: {
      inputEvents: counts.nonblankLines,
      retainedEvents: evidence.length,
      unselectedEvents,
      automaticPatternActivation: false,
    },
    aggregateCounts: counts.eventTypes,
    structuredEventCount: history.length,
    structuredEventQuery: { operation: 'syslog.history.query', sourceId },
    classifications: counts.classifications,
    scriptMetrics: counts.scriptMetrics,
    evidence,
    retentionDecisions: judgments,
    groupDecisions: input.groups,
    candidateDecisions,
    limitations: reviewLimitations,
  };
  return {
    files: evidenceFiles(path, document, attribution),
    document: Buffer.from(JSON.stringify(document)),
    notable: status === 'complete' && collection ? notableEvents(evidence, collection.completedAt) : [],
    history: Buffer.from(JSON.stringify(history)),
    response: {
      retainedEvents: evidence.length,
      structuredEventCount: history.length,
      unselectedEvents,
      decisionCount: candidateDecisions.length,
      status,
      coverage,
      persisted: true,
      automaticPatternActivation: false,
    },
  };
}

const NAMED = 8;

function coverageOf(
  run: KeptRun,
  finalize: boolean,
  judgments: readonly EvidenceJudgment[],
  decisions: readonly { candidateId: string }[],
) {
  const { items, summary } = coverageState(run.requirements, judgments, decisions);
  if (summary.retentionRequired === 0 && (!finalize || summary.missing === 0)) return summary;
  const named = items
    .filter(({ state }) => state === 'missing' || state === 'retention-required')
    .slice(0, NAMED)
    .map(({ id, state }) => `${run.reference(id)}:${state}`);
  throw refused(
    `Coverage incomplete: ${summary.missing} missing, ${summary.retentionRequired} mandatory retention violations. First references: ${named.join(', ')}. Nothing saved. Use syslog.inspect view coverage for all obligations; keep/pending required evidence. Use finalize:false for partial drafts.`,
  );
}

/** The originals of all that is kept, or that nobody could decide about yet. */
function retained(run: KeptRun, judgments: readonly EvidenceJudgment[]): EvidenceEntry[] {
  return judgments.flatMap((judgment) => {
    const event = run.event(judgment.eventId);
    if (!event) throw refused('Unknown event ID.');
    if (judgment.retentionDecision === 'discard') return [];
    if (judgment.retentionDecision === 'keep' && !judgment.value) {
      throw refused('Kept evidence requires a value category.');
    }
    return [{ ...judgment, ...sourceRecord(event, run.timeOf(event)) }];
  });
}
