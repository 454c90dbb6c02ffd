import { Files, SearchX } from 'lucide-react';
import { useMemo } from 'react';
import { fileName, shownPath } from '../../../contracts/file-name.js';
import type { OutputEntrySchema } from '../../../contracts/outputs/output-listing.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { Button } from '../../shared/kit/button.js';
import { Empty } from '../../shared/kit/empty.js';
import { List } from '../../shared/kit/list.js';
import { PathText } from '../../shared/kit/path-text.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import { useStore } from '../../shared/store.js';
import { useFact } from '../../shared/workspace.js';
import { filterEntries, sizeText } from './file-kinds.js';
import { groupName } from './group-name.js';
import { OutputFileIcon } from './output-file-icon.js';
import type { OutputView } from './output-view.js';

const pathOf = ({ path }: OutputEntrySchema): string => path;

interface Props {
  view: OutputView;
  /** The user has chosen a file. */
  onSelected: () => void;
}

export function FileList({ view, onSelected }: Props) {
  const agents = useFact((state) => state.agents);
  const { entries, query, format, flat, selected, isComplete, error } = useStore(view, (state) => state);
  const rows = useMemo(() => filterEntries(entries, { query, format }), [entries, query, format]);
  if (entries.length === 0) {
    if (error) return null;
    if (!isComplete) return <Skeleton label={t('Loading output…')} rows={6} rowClass="h-13" />;
    return <Empty icon={Files} title={t('No files in this folder. Run the agent and refresh to see saved results.')} />;
  }
  if (rows.length === 0) {
    return (
      <Empty icon={SearchX} title={t('No matches')}>
        <Button look="line" onClick={() => view.set({ query: '', format: 'all' })}>
          {t('Reset filters')}
        </Button>
      </Empty>
    );
  }
  return (
    <List
      label={t('Output files')}
      items={rows}
      keyOf={pathOf}
      current={selected}
      onChoose={({ path, kind }) => {
        if (kind === 'directory') return view.openFolder(path);
        view.select(path);
        onSelected();
      }}
    >
      {(entry) => <Row entry={entry} flat={flat} agents={agents} />}
    </List>
  );
}

interface RowProps {
  entry: OutputEntrySchema;
  flat: boolean;
  agents: readonly AgentDirectoryRow[];
}

function Row({ entry, flat, agents }: RowProps) {
  const { path, bytes, updatedAt, attribution } = entry;
  const time = updatedAt && localTime(updatedAt);
  const author = attribution?.agentId && `${t('Updated by')} ${groupName(agents, attribution.agentId)}`;
  return (
    <span className="flex min-w-0 items-start gap-2">
      <OutputFileIcon {...entry} />
      <span className="grid min-w-0 flex-1">
        <span className="truncate">{fileName(path)}</span>
        {flat && (
          <span title={shownPath(path)} className="min-w-0 text-xs text-ink-3">
            <PathText path={shownPath(path)} />
          </span>
        )}
        <span className="flex min-w-0 text-xs whitespace-pre text-ink-3 tabular-nums">
          <span className="truncate">{[time, author].filter(Boolean).join(' · ')}</span>
          <span>{`${time ? ' · ' : ''}${sizeText(bytes)}`}</span>
        </span>
      </span>
    </span>
  );
}
