import { ChartColumn } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { UiLocale } from '../../../contracts/settings/ui-locale.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog } from '../../shared/kit/dialog.js';
import { Empty } from '../../shared/kit/empty.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import type { Dialogs } from '../../shared/places.js';
import type { DialogProps } from '../../shared/screen.js';
import { useStore } from '../../shared/store.js';
import { rowOf, useFact } from '../../shared/workspace.js';
import { Analysis } from './analysis.js';
import { LanguageContext, savedLanguage, saveLanguage, sayIn, useSay } from './language.js';
import { RecordView } from './record-view.js';
import { Toolbar } from './toolbar.js';

type Props = DialogProps & Dialogs['analysis'];

/** What an agent did in one of its executions, with what, and what it cost. Asked for another one, it begins anew. */
export const ExecutionAnalysis = (props: Props) => (
  <AnalysisDialog key={`${props.agentId} ${props.executionId}`} {...props} />
);

function AnalysisDialog({ api, agentId, executionId, name, onClose }: Props) {
  const spoken = useUiLocale();
  const row = useFact((state) => rowOf(state, agentId));
  const [analysis] = useState(() => new Analysis(api, agentId, executionId));
  useEffect(() => analysis.start(), [analysis]);
  const record = useStore(analysis, (state) => state.record);
  const [chosen, setChosen] = useState(savedLanguage);
  const language = chosen ?? spoken;
  const say = sayIn(language);
  const agent = { id: agentId, name: row ? agentName(row) : (name ?? agentId) };
  const choose = (next: UiLocale) => {
    saveLanguage(next);
    setChosen(next);
  };
  return (
    <LanguageContext value={language}>
      <Dialog
        width="settings"
        icon={ChartColumn}
        title={`${agent.name} · ${say('Analyse', '執行分析')}`}
        description={say(
          'Execution evidence, usage, tools, skills and saved results in one place.',
          '集中查看執行紀錄、用量、工具、技能與輸出成果。',
        )}
        onClose={onClose}
        panes={
          <div lang={language} className="flex min-h-0 flex-1 flex-col">
            <Toolbar analysis={analysis} agent={agent} onLanguage={choose} />
            <div className="relative min-h-0 flex-1 overflow-y-auto border-t border-line px-6 py-4 [scrollbar-gutter:stable]">
              <div className="grid gap-4">
                <Status analysis={analysis} />
                {record && <RecordView api={api} analysis={analysis} record={record} />}
              </div>
            </div>
          </div>
        }
      />
    </LanguageContext>
  );
}

/** How the reading goes. */
function Status({ analysis }: { analysis: Analysis }) {
  const say = useSay();
  const state = useStore(analysis, (all) => all);
  const { loading, logPath, error, executions, executionId, incomplete } = state;
  return (
    <>
      {/* Its height stays, so that nothing below it moves when the record is read again. */}
      <div className="flex min-h-4 flex-wrap justify-between gap-x-4 text-xs text-ink-3">
        {loading && <Loading analysis={analysis} />}
        {logPath && (
          <p className="wrap-anywhere">
            {say('Analyse operation log', 'Analyse 操作紀錄')} · {logPath}
          </p>
        )}
      </div>
      {error !== undefined && (
        <Notice tone="bad" actions={<Button onClick={() => analysis.refresh()}>{say('Retry', '重試')}</Button>}>
          {error || say('Could not read execution.', '無法讀取執行紀錄。')}
        </Notice>
      )}
      {executions && !executionId && !loading && (
        <Empty
          icon={ChartColumn}
          title={say(
            'No execution records yet. Run this Agent to collect analysis.',
            '尚無執行紀錄，請先執行此 Agent 以收集分析資料。',
          )}
        />
      )}
      {incomplete > 0 && (
        <p className="text-ink-2">
          {say(
            `${incomplete} incomplete execution records could not be listed.`,
            `${incomplete} 筆不完整的執行紀錄無法列出。`,
          )}
        </p>
      )}
    </>
  );
}

function Loading({ analysis }: { analysis: Analysis }) {
  const say = useSay();
  const { loaded, total } = useStore(analysis, (state) => state.progress);
  const percent = total && Math.min(100, Math.floor((loaded / total) * 100));
  return (
    <p role="status" className="order-last animate-late tabular-nums">
      {say('Loading execution evidence…', '正在載入執行紀錄…')}
      {total > 0 && ` ${percent}% (${loaded.toLocaleString()} / ${total.toLocaleString()} bytes)`}
    </p>
  );
}
