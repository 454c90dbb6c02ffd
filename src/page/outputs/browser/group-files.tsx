import { ArrowLeft, FolderTree, FolderUp, Rows3 } from 'lucide-react';
import { useRef } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import type { Bridge } from '../../shared/bridge.js';
import { focusTab } from '../../shared/focus-tab.js';
import { Button } from '../../shared/kit/button.js';
import { oneStop } from '../../shared/kit/one-stop.js';
import { FilterBar, SearchField } from '../../shared/kit/search-field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { Acts } from '../../shared/use-act.js';
import { useFact, useWorkspace } from '../../shared/workspace.js';
import { ConvertButton } from '../preview/convert-button.js';
import { PreviewPane } from '../preview/preview-pane.js';
import { reportOwner } from '../preview/report-owner.js';
import { usePreview } from '../preview/use-preview.js';
import { FileActions } from './file-actions.js';
import { FileList } from './file-list.js';
import { groupName } from './group-name.js';
import type { OutputView } from './output-view.js';

interface Props {
  api: Bridge;
  view: OutputView;
  acts: Acts<string>;
}

/** The files of one group, and beside them the one that was chosen. */
export function GroupFiles({ api, view, acts }: Props) {
  const { actions } = useWorkspace();
  const selected = useStore(view, (state) => state.selected);
  const round = useStore(view, (state) => state.round);
  const preview = usePreview(api, selected, round);
  const pane = useRef<HTMLElement>(null);
  /** In a narrow window it stands below the list. */
  const showPane = () => requestAnimationFrame(() => pane.current?.scrollIntoView({ block: 'nearest' }));
  const followUp = (prompt: string) => {
    if (!selected) return;
    actions.reportFollowup(prompt, reportOwner(selected, preview.preview, view.state) ?? undefined);
    setTimeout(focusTab); // it leads into a conversation
  };
  return (
    <>
      <Location view={view} />
      <div className="grid min-h-0 flex-1 grid-cols-[380px_minmax(0,1fr)] gap-6 pb-6 max-[900px]:block max-[900px]:min-h-max">
        <div ref={oneStop} className="flex min-h-0 flex-col gap-3 max-[900px]:mb-6 max-[900px]:h-80">
          <Filters view={view} />
          <FileList view={view} onSelected={showPane} />
        </div>
        <PreviewPane
          key={selected}
          ref={pane}
          api={api}
          path={selected}
          view={preview}
          onFollowup={followUp}
          actions={
            selected && (
              <>
                <ConvertButton api={api} path={selected} onClosed={() => view.refresh()} />
                <FileActions api={api} path={selected} view={preview} acts={acts} onDeleted={() => view.leave()} />
              </>
            )
          }
        />
      </div>
    </>
  );
}

/** Where the user is, and the ways up. */
function Location({ view }: { view: OutputView }) {
  const agents = useFact((state) => state.agents);
  const group = useStore(view, (state) => state.group);
  const directory = useStore(view, (state) => state.directory);
  return (
    <nav aria-label={t('Output location')} className="-ml-2 flex flex-wrap items-center gap-1">
      <Button icon={ArrowLeft} onClick={() => view.openGroup(undefined)}>
        {t('All agents')}
      </Button>
      <Button onClick={() => view.openFolder('')}>{groupName(agents, group ?? null)}</Button>
      {directory && directory !== 'removed' && (
        <>
          <span className="min-w-0 wrap-anywhere text-ink-2">/ {shownPath(directory)}</span>
          <Button
            icon={FolderUp}
            onClick={() => view.openFolder(directory.slice(0, Math.max(0, directory.lastIndexOf('/'))))}
          >
            {t('Up one folder')}
          </Button>
        </>
      )}
    </nav>
  );
}

function Filters({ view }: { view: OutputView }) {
  const { query, format, flat, entries, isLoading } = useStore(view, (state) => state);
  const formats = [
    { value: 'all', label: t('All formats') },
    { value: 'html', label: 'HTML' },
    { value: 'md', label: 'Markdown' },
    { value: 'image', label: t('Images') },
    { value: 'other', label: t('Other') },
  ] as const;
  const files = entries.filter(({ kind }) => kind === 'file').length;
  return (
    <FilterBar>
      <SearchField
        label={t('Search output')}
        placeholder={t('Search files…')}
        value={query}
        onChange={(text) => view.set({ query: text })}
      />
      <Select
        look="filter"
        label={t('Output format')}
        value={format}
        choices={formats}
        onChange={(chosen) => view.set({ format: chosen })}
      />
      <Button icon={flat ? FolderTree : Rows3} onClick={() => view.switchFolders()} className="-ml-2">
        {flat ? t('Browse folders') : t('Latest files')}
      </Button>
      <p className="text-xs text-ink-3 tabular-nums">
        {files} {files === 1 ? t('file ·') : t('files ·')} {flat ? t('Newest update first') : t('Folder view')}
      </p>
      {isLoading && (
        <p role="status" className="animate-late text-xs text-ink-3">
          {t('Loading output…')}
        </p>
      )}
    </FilterBar>
  );
}
