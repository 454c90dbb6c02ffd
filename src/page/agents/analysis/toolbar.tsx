/*
 * Offers the controls above an analysis: language, execution, refresh and exports. Choices of an
 * execution and refreshes go straight to the analysis, whereas a new language goes to the caller.
 * The picker gets its list and its present value from the store.
 */
import { RefreshCw } from 'lucide-react';
import { use, useMemo } from 'react';
import type { UiLocale } from '../../../contracts/settings/ui-locale.js';
import { Button } from '../../shared/kit/button.js';
import { Select } from '../../shared/kit/select.js';
import { RecentItemPicker } from '../../shared/recent-item-picker.js';
import { recentItems } from '../../shared/recent-list.js';
import { useStore } from '../../shared/store.js';
import type { Analysis } from './analysis.js';
import { Exports } from './exports.js';
import { LanguageContext, statusWord, useSay } from './language.js';

interface Props {
  analysis: Analysis;
  agent: { id: string; name: string };
  /**
   * The toolbar keeps no language itself. The select shows the one from the context, so the caller
   * has to change that for a choice to become visible.
   */
  onLanguage: (language: UiLocale) => void;
}

/**
 * Each name is written in its own language, so that readers find theirs whatever is set now.
 */
const languages = [
  { value: 'zh-TW', label: '繁體中文' },
  { value: 'en', label: 'English' },
] as const;

/** Which execution is shown, in which language, and what can be taken from here. */
export function Toolbar({ analysis, agent, onLanguage }: Props) {
  const say = useSay();
  const language = use(LanguageContext);
  return (
    <div className="flex flex-wrap items-center gap-2 px-6 pb-3">
      <Select
        look="filter"
        label="Report language / 報告語言"
        value={language}
        choices={languages}
        onChange={onLanguage}
      />
      <ExecutionPicker analysis={analysis} />
      <Button look="line" size="md" icon={RefreshCw} onClick={() => analysis.refresh()}>
        {say('Refresh', '重新整理')}
      </Button>
      <Exports analysis={analysis} agent={agent} />
    </div>
  );
}

function ExecutionPicker({ analysis }: Pick<Props, 'analysis'>) {
  const say = useSay();
  const executions = useStore(analysis, (state) => state.executions);
  const executionId = useStore(analysis, (state) => state.executionId);
  // Serves as loader and as loadKey, so its identity matters: it changes with the executions or
  // the language and otherwise stays. That works because sayIn returns the same function for the
  // same language.
  const load = useMemo(() => {
    const items = executions?.map(({ id, status, startedAt }) => {
      const word = statusWord(say, status);
      return { id, title: word, at: startedAt, status: word };
    });
    // Before the executions are known, the picker gets an empty list.
    return recentItems(items ?? []);
  }, [executions, say]);
  return (
    <RecentItemPicker
      label={say('Recent executions', '最近執行')}
      value={executionId}
      load={load}
      loadKey={load}
      onSelect={({ id }) => analysis.select(id)}
    />
  );
}
