import { Download, FileText } from 'lucide-react';
import { use } from 'react';
import { Button } from '../../shared/kit/button.js';
import { useStore } from '../../shared/store.js';
import type { Analysis } from './analysis.js';
import { analysisReport, diagnosticsOf, type ShownAnalysis } from './analysis-report.js';
import { LanguageContext, useSay } from './language.js';

interface Props {
  analysis: Analysis;
  agent: { id: string; name: string };
}

/** Files for others, once everything has been read that can be. */
export function Exports({ analysis, agent }: Props) {
  const say = useSay();
  const language = use(LanguageContext);
  const state = useStore(analysis, (all) => all);
  const { record, executionId, loading, snapshot, snapshotError } = state;
  const isComplete = record && !loading && (snapshot || snapshotError !== undefined);
  const save = (ending: string, type: string, write: (shown: ShownAnalysis) => string) => {
    if (record) saveFile(`execution-${executionId}.${ending}`, write({ ...state, record }), type);
  };
  return (
    <>
      <Button
        look="line"
        size="md"
        icon={Download}
        disabled={!isComplete}
        onClick={() => save('json', 'application/json', (shown) => JSON.stringify(diagnosticsOf(shown, say), null, 2))}
      >
        {say('Export diagnostics', '匯出診斷資料')}
      </Button>
      <Button
        size="md"
        icon={FileText}
        disabled={!isComplete}
        onClick={() => save(`${language}.md`, 'text/markdown', (shown) => analysisReport(shown, agent, say))}
      >
        {say('Export report', '匯出報告')}
      </Button>
    </>
  );
}

const KEPT_MS = 1_000;

/** Puts a text into the folder of the user's downloads. */
function saveFile(name: string, content: string, type: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type }));
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_MS);
}
