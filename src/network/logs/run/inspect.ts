import type { SyslogInspectSchema, SyslogItemSchema } from '../../../contracts/network/syslog-analysis.js';
import { jsonBytes } from '../../../contracts/request.js';
import { cutText } from '../../../kernel/text.js';
import { refused } from '../../refusal.js';
import { cutValues } from '../reply-page.js';
import { type KeptRun, shortEvent } from './kept-run.js';

/** A view of the run: how long it is, and one item of it. Only the items of a page are made. */
interface View {
  readonly total: number;
  readonly itemAt: (index: number) => SyslogItemSchema | undefined;
}

type Filters = Pick<SyslogInspectSchema, 'candidateId' | 'eventType' | 'eventId'>;

const MAX_ITEMS = 8;
const MAX_BYTES = 6_500;

export function inspectPage(
  run: KeptRun,
  { view, ...filters }: Omit<SyslogInspectSchema, 'runId' | 'cursor'>,
  offset: number,
): { readonly total: number; readonly items: SyslogItemSchema[] } {
  const { total, itemAt } = views[view](run, filters);
  const items: SyslogItemSchema[] = [];
  while (items.length < MAX_ITEMS) {
    const item = itemAt(offset + items.length);
    if (!item || jsonBytes([...items, item]) > MAX_BYTES) break;
    items.push(item);
  }
  if (items.length === 0 && offset < total) {
    throw refused('Record preview exceeds page budget; use a narrower source input.');
  }
  return { total, items };
}

const listed = <Row>(rows: readonly Row[], show: (row: Row) => SyslogItemSchema): View => ({
  total: rows.length,
  itemAt: (index) => (index < rows.length ? show(rows[index] as Row) : undefined),
});

const SUMMARY = 400;
const RAW = 600;
const VALUE = 160;

const summed = (text: string, characters: number) => {
  const summary = cutText(text, { characters });
  return { summary, summaryComplete: summary === text };
};

const hasFilter = ({ candidateId, eventType, eventId }: Filters) =>
  [candidateId, eventType, eventId].some((filter) => filter !== undefined);

const views: Readonly<Record<SyslogInspectSchema['view'], (run: KeptRun, filters: Filters) => View>> = {
  groups(run, filters) {
    if (hasFilter(filters)) throw refused('Group view does not accept event filters');
    const addressed = new Set(
      run.judgments.retentionDecisions.flatMap(({ eventId, retentionDecision }) =>
        retentionDecision === 'pending' ? [] : [eventId],
      ),
    );
    return listed(run.groups, ({ id, events, mustRetain, reasons }) => {
      const [first] = events;
      return {
        id,
        kind: 'group',
        state: events.every((event) => addressed.has(event.id)) ? 'addressed' : 'missing',
        count: events.length,
        ...summed(first?.message ?? '', SUMMARY),
        eventIds: events.slice(0, 2).map(shortEvent),
        eventType: first?.eventType ?? null,
        attributes: cutValues(
          {
            mustRetain: String(mustRetain),
            reasons: reasons.join(),
            hostname: first?.hostname ?? 'unknown',
            source: first?.embeddedSource ?? 'vopra',
            state: [...new Set(events.flatMap(({ attributes }) => attributes.state ?? []))].join() || 'unknown',
            members: 'Exact current-run group membership; eventIds are representatives only',
          },
          VALUE,
        ),
      };
    });
  },

  coverage(run, filters) {
    if (hasFilter(filters)) {
      throw refused('Coverage view does not accept event/candidate filters; page all obligations.');
    }
    return listed(run.coverage.items, ({ id, kind, state, reasons, mustRetain }) => {
      const reference = run.reference(id);
      return {
        id: reference,
        kind,
        state,
        count: 1,
        summary: reasons.join(', '),
        summaryComplete: true,
        eventIds: kind === 'event' ? [reference] : [],
        eventType: run.event(id)?.eventType ?? null,
        attributes: { mustRetain: String(mustRetain), detailOperation: 'syslog.inspect' },
      };
    });
  },

  candidates: (run) =>
    listed(run.analysis.candidates, ({ id, reason, count, template, members, app, reviewPriority }) => ({
      id: run.reference(id),
      kind: 'candidate',
      state: reason,
      count,
      ...summed(template, SUMMARY),
      eventIds: members.slice(0, 3).map(shortEvent),
      eventType: null,
      attributes: { app: cutText(app, { characters: VALUE }), priority: reviewPriority },
    })),

  catalog(run, { eventType: asked }) {
    const entries = run.analysis.catalog.filter(({ eventType }) => asked === undefined || eventType === asked);
    return listed(entries, ({ id, description, eventType, terms, fields, example }) => ({
      id,
      kind: 'pattern',
      state: 'active',
      count: 0,
      summary: description,
      summaryComplete: true,
      eventIds: [],
      eventType,
      attributes: {
        terms: terms.join(),
        fields: fields.join(),
        example: example || 'See syslog.catalog for workspace template/examples',
      },
    }));
  },

  events(run, { candidateId, eventType, eventId }) {
    const candidate = candidateId === undefined ? undefined : run.candidate(candidateId);
    if (candidateId !== undefined && !candidate) throw refused('Unknown candidate ID.');
    const one = eventId === undefined ? undefined : run.event(eventId);
    const events = (candidate?.members ?? run.analysis.events).filter(
      (event) => (eventType === undefined || event.eventType === eventType) && (eventId === undefined || event === one),
    );
    return listed(events, (event) => ({
      id: shortEvent(event),
      kind: 'event',
      state: event.classification,
      count: 1,
      ...summed(event.raw, RAW),
      eventIds: [shortEvent(event)],
      eventType: event.eventType ?? null,
      attributes: cutValues({ ...event.attributes, ...run.shortTimeOf(event) }, VALUE),
    }));
  },
};
