/*
 * Shows a table with one line per row of toolRows, and the single calls of the record as JSON
 * below. Rows are worked out again when the record changes. A click on a name writes to the
 * timeline's filter in the shared analysis, which is how this chapter steers another one.
 */
import { useMemo } from 'react';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Table } from '../../shared/kit/table.js';
import type { Column } from '../../shared/kit/table-head.js';
import type { Analysis } from './analysis.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { type ToolRow, toolRows } from './figures.js';
import { JsonBlock } from './json-block.js';
import { useSay } from './language.js';

interface Props {
  analysis: Analysis;
  record: NonNullable<AnalysisState['record']>;
}

/**
 * The key of a row, so two rows must not have the same name.
 */
const nameOf = ({ name }: ToolRow) => name;
/**
 * Two decimals: 1,234 ms becomes 1.23 s.
 */
const seconds = (milliseconds: number) => `${(milliseconds / 1_000).toFixed(2)} s`;

/** How often each tool was used, and how long it took. Its name leads to its steps in the timeline. */
export function ToolsChapter({ analysis, record }: Props) {
  const say = useSay();
  const rows = useMemo(() => toolRows(record), [record]);
  const number = { width: 96, align: 'end' } as const;
  const columns: readonly Column<ToolRow>[] = [
    {
      id: 'name',
      label: say('Tool / operation', '工具／操作'),
      // The name becomes the search text, and the kind goes back to all, as an earlier choice
      // could hide the steps of this tool. The limit is read from the state at the time of the
      // click and passed on unchanged.
      cell: ({ name }) => (
        <button
          type="button"
          onClick={() => analysis.filter({ query: name, kind: 'all', shown: analysis.state.timeline.shown })}
          className="min-h-6 rounded-md text-left wrap-anywhere text-accent-ink hover:underline"
        >
          {name}
        </button>
      ),
    },
    { id: 'calls', label: say('Calls', '呼叫次數'), cell: ({ calls }) => calls, ...number },
    { id: 'succeeded', label: say('Succeeded', '成功'), cell: ({ succeeded }) => succeeded, ...number },
    { id: 'failed', label: say('Failed', '失敗'), cell: ({ failed }) => failed, ...number },
    { id: 'total', label: say('Total time', '總耗時'), cell: ({ milliseconds }) => seconds(milliseconds), ...number },
    {
      id: 'mean',
      label: say('Mean time', '平均耗時'),
      // Divides by the calls that have ended, not by all calls: 3,000 ms over 2 ended calls is
      // 1.50 s, even if a third was started. With none ended the divisor is 1, which keeps 0 / 0
      // from showing as NaN.
      cell: ({ milliseconds, ended }) => seconds(milliseconds / Math.max(ended, 1)),
      ...number,
    },
  ];
  // Title and label of the raw list. The number in the chapter's title is the length of that list,
  // so a tool called three times adds 3 there but one row to the table.
  const each = say('Individual tool records', '個別工具紀錄');
  return (
    <Chapter title={`${say('Tools', '工具')} · ${record.tools.length} ${say('calls', '次呼叫')}`} open>
      <Table label={say('Tools', '工具')} columns={columns} rows={rows} keyOf={nameOf} />
      <Disclosure title={each}>
        <JsonBlock label={each} value={record.tools} />
      </Disclosure>
    </Chapter>
  );
}
