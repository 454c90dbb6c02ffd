import type { SyslogAnalysis } from '../analysis/analyse.js';
import type { SyslogCandidate } from '../analysis/candidates.js';
import { lineOf, type SyslogEvent } from '../analysis/event.js';
import { type StateLinks, stateLinks, type TimeRecord, timeOf } from '../analysis/event-times.js';
import { type CoverageState, coverageState, type EvidenceJudgment } from '../coverage/coverage-state.js';
import { coverageRequirements, type Requirements } from '../coverage/requirements.js';
import { type RetentionGroup, reviewGroups } from '../coverage/retention-groups.js';
import type { SavedDecision } from '../saving/document.js';
import { type RunSummary, summarize } from './summary.js';

/** What the newest saved document of a run says of it, drafts included. */
export interface Judgments {
  readonly retentionDecisions: readonly EvidenceJudgment[];
  readonly candidateDecisions: readonly SavedDecision[];
}

/** An analysis that people and agents ask about. All that depends on it alone is worked out at once, and once only. */
export class KeptRun {
  readonly summary: RunSummary;
  readonly links: StateLinks;
  readonly requirements: Requirements;
  readonly groups: readonly RetentionGroup[];
  readonly #byLine: ReadonlyMap<number, SyslogEvent>;
  /** By id and by short reference. */
  readonly #candidates: ReadonlyMap<string, SyslogCandidate>;
  readonly #places: ReadonlyMap<string, string>;
  #judgments: Judgments = { retentionDecisions: [], candidateDecisions: [] };
  #coverage: CoverageState | undefined;

  constructor(readonly analysis: SyslogAnalysis) {
    const { events, candidates } = analysis;
    this.summary = summarize(analysis);
    this.links = stateLinks(events);
    this.requirements = coverageRequirements(events, candidates, this.links);
    this.groups = reviewGroups(events, this.requirements);
    this.#byLine = new Map(events.map((event) => [event.line, event]));
    this.#places = new Map(candidates.map(({ id }, index) => [id, `c${index + 1}`]));
    this.#candidates = new Map([
      ...candidates.map((candidate) => [candidate.id, candidate] as const),
      ...candidates.map((candidate) => [this.reference(candidate.id), candidate] as const),
    ]);
  }

  get judgments(): Judgments {
    return this.#judgments;
  }

  set judgments(judgments: Judgments) {
    this.#judgments = judgments;
    this.#coverage = undefined;
  }

  /** What the review covers, as far as it is saved. */
  get coverage(): CoverageState {
    const { retentionDecisions, candidateDecisions } = this.#judgments;
    this.#coverage ??= coverageState(this.requirements, retentionDecisions, candidateDecisions);
    return this.#coverage;
  }

  /** An event by its id or, within this run, "e" and its line. */
  event(reference: string): SyslogEvent | undefined {
    const [, digits] = /^e([1-9]\d*)$/.exec(reference) ?? [];
    if (digits !== undefined) return this.#byLine.get(Number(digits));
    const event = this.#byLine.get(lineOf(reference) ?? 0);
    return event?.id === reference ? event : undefined;
  }

  /** A candidate by its id or, within this run, "c" and its place in the list, counted from 1. */
  candidate(reference: string): SyslogCandidate | undefined {
    return this.#candidates.get(reference);
  }

  /** How an event or a candidate of this run is named, for short. */
  reference(id: string): string {
    const event = this.event(id);
    return event ? shortEvent(event) : (this.#places.get(id) ?? id);
  }

  timeOf(event: SyslogEvent): TimeRecord {
    return timeOf(event, this.links);
  }

  /** The time of an event, which names other events as the run does. */
  shortTimeOf(event: SyslogEvent): TimeRecord {
    return timeOf(event, this.links, shortEvent);
  }
}

export const shortEvent = ({ line }: SyslogEvent): string => `e${line}`;
