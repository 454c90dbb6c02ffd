import { useDeferredValue, useEffect, useMemo } from 'react';
import { Button } from '../shared/kit/button.js';
import { Notice } from '../shared/kit/notice.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { useStore } from '../shared/store.js';
import { useFact, useWorkspace } from '../shared/workspace.js';
import { AgentTable } from './agent-table.js';
import type { Library } from './library/library.js';
import { filterAgentLibrary, sortAgents } from './library/library-view.js';
import { SelectionLine } from './library/selection-line.js';
import { ToolRow } from './library/tool-row.js';

interface Props {
  library: Library;
  hasSideBar: boolean;
  onSideBar: () => void;
}

/** The agents that the user looks for, with what is above them. */
export function AgentList({ library, hasSideBar, onSideBar }: Props) {
  const all = useFact((state) => state.agents);
  const { view, query, status, sort } = useStore(library.view, (state) => state);
  const locale = useUiLocale(); // some names are translated
  const sorted = useMemo(() => sortAgents(all, sort), [all, sort, locale]); // not again for every key in the search
  const agents = useMemo(() => filterAgentLibrary(sorted, { view, query, status }), [sorted, view, query, status]);
  useEffect(() => library.keepSelected(agents), [library, agents]);
  return (
    <>
      <DirectoryState />
      <div className="grid gap-2">
        <ToolRow library={library} hasSideBar={hasSideBar} onSideBar={onSideBar} />
        <LibraryState library={library} />
        <div className="flex flex-wrap items-center justify-between gap-x-4">
          <SelectionLine library={library} agents={agents} hasSideBar={hasSideBar} />
          <Outcome library={library} />
        </div>
      </div>
      <AgentTable agents={useDeferredValue(agents)} />
    </>
  );
}

/** Whether the agents are as the host has them. */
function DirectoryState() {
  const { directory } = useWorkspace();
  const error = useFact((state) => state.directoryError);
  const isLoading = useFact((state) => state.directoryLoading);
  return (
    <>
      {error && (
        <Notice tone="bad" actions={<Button onClick={() => void directory.refresh()}>{t('Retry')}</Button>}>
          {error}
        </Notice>
      )}
      {isLoading && (
        <p role="status" className="absolute top-2 right-6 animate-late text-xs text-ink-3">
          {t('Refreshing Agents…')}
        </p>
      )}
    </>
  );
}

/** The outcome comes and goes beside what stands there anyway, so that the rows below stay under the pointer. */
function Outcome({ library }: { library: Library }) {
  const notice = useStore(library, (state) => state.notice);
  return (
    <p role="status" className="text-ok-ink">
      {notice && t(notice)}
    </p>
  );
}

/** How the last change failed. While a dialog is open, it says so itself. */
function LibraryState({ library }: { library: Library }) {
  const { dialog, error, groupsError } = useStore(library, (state) => state);
  const failure = error || groupsError;
  return (
    <>
      {failure && !dialog && (
        <Notice
          tone="bad"
          actions={
            <Button look="line" onClick={() => void library.reloadGroups()}>
              {t('Reload groups')}
            </Button>
          }
        >
          {failure}
        </Notice>
      )}
    </>
  );
}
