/*
 * Lays out one execution record from top to bottom: the summary, then the chapters, then a note on
 * what is left out. The record comes in as a prop, while price, snapshot and its error are read
 * from the store of the analysis and can change under the same record. Some chapters get the
 * analysis too, as they read or change its state themselves.
 */
import type { Bridge } from '../../shared/bridge.js';
import { TextView } from '../../shared/kit/text-view.js';
import { useStore } from '../../shared/store.js';
import type { Analysis } from './analysis.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { JsonBlock } from './json-block.js';
import { useSay } from './language.js';
import { OutputsChapter } from './outputs-chapter.js';
import { SkillsChapter } from './skills-chapter.js';
import { Summary } from './summary.js';
import { TimelineChapter } from './timeline-chapter.js';
import { ToolsChapter } from './tools-chapter.js';
import { UsageChapter } from './usage-chapter.js';

interface Props {
  api: Bridge;
  analysis: Analysis;
  /**
   * Must be there already: the summary and the chapters read its fields without asking.
   */
  record: NonNullable<AnalysisState['record']>;
}

/** Everything that is retained of one execution. */
export function RecordView({ api, analysis, record }: Props) {
  const say = useSay();
  const price = useStore(analysis, (state) => state.price);
  // Can still be undefined when the record is drawn. Its chapter then shows null, below the error
  // if there is one.
  const snapshot = useStore(analysis, (state) => state.snapshot);
  const snapshotError = useStore(analysis, (state) => state.snapshotError);
  // These three texts serve twice, as the title of a chapter and as the label of the text in it,
  // so both change together with the language.
  const settings = say('Input, instructions & effective configuration', '輸入、指示與生效設定');
  const answer = say('Final response', '最終回應（原文）');
  const all = say('Raw execution record & diagnostics', '原始執行紀錄與診斷資料');
  return (
    <>
      <Summary record={record} price={price} />
      <div>
        <UsageChapter analysis={analysis} record={record} />
        <OutputsChapter api={api} record={record} />
        <ToolsChapter analysis={analysis} record={record} />
        <SkillsChapter analysis={analysis} record={record} />
        <TimelineChapter analysis={analysis} record={record} />
        <Chapter title={settings}>
          {snapshotError && <p className="text-bad-ink">{snapshotError}</p>}
          <JsonBlock label={settings} value={snapshot ?? null} />
        </Chapter>
        <Chapter title={answer}>
          <TextView label={answer}>{record.text}</TextView>
        </Chapter>
        <Chapter title={all}>
          <JsonBlock label={all} value={record} />
        </Chapter>
      </div>
      <p className="text-xs text-pretty text-ink-3">
        {say(
          'Credentials and private reasoning are omitted. Transport-internal retries or provider data not emitted by the runtime cannot be reconstructed. This view shows retained application evidence, not an invoice.',
          '憑證與私有推理內容已省略。無法重建傳輸層內部重試或執行階段未提供的供應商資料；此處顯示應用程式保留的紀錄，並非帳單。',
        )}
      </p>
    </>
  );
}
