/*
 * Shows the events of a record that match a search text and a kind, a limited number at a time.
 * Search text, kind and limit live in the store of the analysis; the controls change them through
 * its filter method, and the new state comes back through useStore. This lets other chapters steer
 * the timeline as well.
 */
import { useMemo } from 'react';
import type { TraceEventSchema } from '../../../contracts/executions/analysis.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FilterBar, SearchField } from '../../shared/kit/search-field.js';
import { Select } from '../../shared/kit/select.js';
import { useStore } from '../../shared/store.js';
import { type Analysis, TIMELINE_STEP } from './analysis.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { timelineOf } from './figures.js';
import { JsonBlock } from './json-block.js';
import { type Kind, kindName, kinds, useSay } from './language.js';

interface Props {
  analysis: Analysis;
  record: NonNullable<AnalysisState['record']>;
}

/** What happened, step by step. */
export function TimelineChapter({ analysis, record }: Props) {
  const say = useSay();
  // The limit called shown counts events from the start of the filtered list, not pages.
  const { query, kind, shown } = useStore(analysis, (state) => state.timeline);
  // The limit is left out of the dependencies: showing more takes a longer slice of the same list
  // and filters nothing again.
  const events = useMemo(() => timelineOf(record, { query, kind }), [record, query, kind]);
  // Object.keys gives plain strings, hence the cast. The choices follow the order in which kinds
  // is written, after the entry for all events.
  const names = Object.keys(kinds) as Kind[];
  // The title counts every match, also those beyond the limit. With 120 matches and a limit of 50
  // it says 120, and the button for more is there until the limit reaches 120. The keys of the
  // list contain the index because two events can have the same time.
  return (
    <Chapter title={`${say('Execution timeline', '執行時間軸')} · ${events.length} ${say('events', '個事件')}`} open>
      <FilterBar>
        <SearchField
          label={say('Search execution evidence', '搜尋執行紀錄')}
          placeholder={say('Search steps, tools or results…', '搜尋步驟、工具或結果…')}
          value={query}
          onChange={(text) => analysis.filter({ query: text })}
        />
        <Select
          look="filter"
          label={say('Event type', '事件類型')}
          value={kind}
          choices={[
            { value: 'all', label: say('All events', '所有事件') },
            ...names.map((value) => ({ value, label: kindName(say, value) })),
          ]}
          onChange={(value) => analysis.filter({ kind: value })}
        />
      </FilterBar>
      <ol className="grid gap-1">
        {events.slice(0, shown).map((event, index) => (
          <li key={`${event.at} ${index}`}>
            <Step event={event} />
          </li>
        ))}
      </ol>
      {events.length > shown && (
        <Button
          look="line"
          onClick={() => analysis.filter({ shown: shown + TIMELINE_STEP })}
          className="justify-self-start"
        >
          {say('Show more events', '顯示更多事件')}
        </Button>
      )}
      {!record.analysis && (
        <p className="text-pretty text-ink-2">
          {say(
            'Detailed events were not captured for this historical run. Inspect the retained tools above.',
            '此歷史執行未記錄詳細事件，可查看上方保留的工具紀錄。',
          )}
        </p>
      )}
    </Chapter>
  );
}

function Step({ event: { at, kind, label, data, truncated } }: { event: TraceEventSchema }) {
  const say = useSay();
  // Time, kind and label in one line, used as the title and as the label of the data. The mark for
  // truncated data is added to the title alone.
  const title = [new Date(at).toLocaleTimeString(), kindName(say, kind), label].join(' · ');
  return (
    <Disclosure title={`${title}${truncated ? say(' · truncated', ' · 已截斷') : ''}`}>
      <JsonBlock label={title} value={data} />
    </Disclosure>
  );
}
