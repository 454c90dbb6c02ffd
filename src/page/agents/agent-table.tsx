import { Users } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import { Button } from '../shared/kit/button.js';
import { Empty } from '../shared/kit/empty.js';
import { Skeleton } from '../shared/kit/skeleton.js';
import { Table } from '../shared/kit/table.js';
import type { Column } from '../shared/kit/table-head.js';
import { useMedia } from '../shared/kit/use-media.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { useStore } from '../shared/store.js';
import { useFact } from '../shared/workspace.js';
import { AgentActions } from './agent-actions.js';
import { AgentCell, StatusCell, TaskCell, WholeCell, WorkCell } from './agent-cells.js';
import { usePage } from './page-context.js';

type AgentColumn = Column<AgentDirectoryRow>;

function useColumns(): readonly AgentColumn[] {
  const locale = useUiLocale();
  const isNarrow = useMedia('(width < 900px)');
  const hasStatus = useMedia('(width >= 1000px)'); // in a column of its own
  const hasWords = useMedia('(width >= 1080px)'); // beside the icons of the buttons
  const hasRoom = useMedia('(width >= 1400px)'); // for whole names
  return useMemo(() => {
    const agent = {
      id: 'agent',
      label: t('Agent'),
      ...(!isNarrow && { width: hasRoom ? 400 : 264 }),
    };
    const actions: AgentColumn = {
      id: 'actions',
      label: t('Actions'),
      width: hasWords ? 268 : 172,
      align: 'end',
      cell: (row) => <AgentActions agent={row} />,
    };
    if (isNarrow) return [{ ...agent, cell: (row) => <WholeCell agent={row} /> }, actions];
    const named: AgentColumn = { ...agent, cell: (row) => <AgentCell agent={row} /> };
    const task = { id: 'task', label: t('Task') };
    if (!hasStatus) return [named, { ...task, cell: (row) => <WorkCell agent={row} /> }, actions];
    return [
      named,
      { ...task, cell: (row) => <TaskCell agent={row} /> },
      { id: 'status', label: t('Status'), width: 124, cell: (row) => <StatusCell agent={row} /> },
      actions,
    ];
  }, [locale, isNarrow, hasStatus, hasWords, hasRoom]);
}

const idOf = ({ id }: AgentDirectoryRow): string => id;

export const AgentTable = memo(function AgentTable({ agents }: { agents: readonly AgentDirectoryRow[] }) {
  const navigation = useScreenNavigation();
  return (
    <Table
      label={t('Agents')}
      columns={useColumns()}
      rows={agents}
      keyOf={idOf}
      onOpen={({ id, archived }) => archived || navigation?.showConversation(id)}
      empty={<NoAgents />}
    />
  );
});

function NoAgents() {
  const { library } = usePage();
  const isFiltered = useStore(library.view, ({ query, status }) => query !== '' || status !== '');
  const isBeginning = useFact(({ agents, directoryLoading }) => directoryLoading && agents.length === 0);
  if (isBeginning) return <Skeleton label={t('Loading…')} rows={8} rowClass="h-13" />;
  return (
    <Empty icon={Users} title={t('No Agents in this view.')}>
      {isFiltered && (
        <Button look="line" onClick={() => library.show({ query: '', status: '' })}>
          {t('Clear filters')}
        </Button>
      )}
    </Empty>
  );
}
