/*
 * Shows a row for each skill that skillRows makes from the snapshot and the observed reads. The
 * reads come from the record and the skills' contents from the snapshot in the store, so the rows
 * are worked out in two steps. A row opens to the text of the skill and the files behind its
 * count.
 */
import { useMemo } from 'react';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { TextView } from '../../shared/kit/text-view.js';
import { useStore } from '../../shared/store.js';
import type { Analysis } from './analysis.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { observedReads, skillRows } from './figures.js';
import { JsonBlock } from './json-block.js';
import { useSay } from './language.js';

interface Props {
  analysis: Analysis;
  record: NonNullable<AnalysisState['record']>;
}

/** Which of its skills the agent has looked into. */
export function SkillsChapter({ analysis, record }: Props) {
  const say = useSay();
  const snapshot = useStore(analysis, (state) => state.snapshot);
  // The analysis is among the dependencies because its agentId decides which reads count.
  const reads = useMemo(() => observedReads(record, analysis.agentId), [record, analysis]);
  // A snapshot that arrives after the record redoes this step but not the search for reads. Inside
  // the list below, reads is the number of one skill and no longer this result.
  const skills = useMemo(() => skillRows(snapshot, reads), [snapshot, reads]);
  return (
    <Chapter title={`${say('Skills', '技能')} · ${skills.length} ${say('configured', '項已設定')}`}>
      <p className="text-pretty text-ink-2">
        {say(
          'Reads show observed loading, not proof that every instruction was followed. Supporting file reads are listed separately.',
          '讀取次數代表觀察到的載入行為，不表示每項指示都已遵循；輔助檔案的讀取紀錄另列。',
        )}
      </p>
      {skills.map(({ path, name, content, reads, files }) => (
        <Disclosure
          key={path}
          title={`${name} · ${reads ? say(`read ${reads} times`, `讀取 ${reads} 次`) : say('not observed read', '未觀察到讀取')}`}
        >
          <div className="grid gap-2">
            <TextView label={name}>{content}</TextView>
            <JsonBlock label={say('Reads', '讀取')} value={files} />
          </div>
        </Disclosure>
      ))}
    </Chapter>
  );
}
