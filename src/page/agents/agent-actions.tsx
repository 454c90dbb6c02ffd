import {
  Archive,
  ArchiveRestore,
  CalendarClock,
  ChartColumn,
  FolderInput,
  FolderOpen,
  MessageCircle,
  Pencil,
  Play,
  Settings2,
  Sparkles,
  Trash2,
  Upload,
  Wrench,
} from 'lucide-react';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import type { Action } from '../shared/kit/action.js';
import { RowActions } from '../shared/kit/row-actions.js';
import { t } from '../shared/language/translate.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { useStore } from '../shared/store.js';
import { useWorkspace } from '../shared/workspace.js';
import { IssueButton } from './issues/issue-button.js';
import { usePage } from './page-context.js';

interface Props {
  agent: AgentDirectoryRow;
}

/** Everything that can be done with one agent. */
export function AgentActions({ agent }: Props) {
  const buttons = useButtons(agent);
  const leaving = useMenu(agent);
  const manage = useManagement(agent);
  const { name, ownership } = agent;
  return (
    <div className="flex items-center justify-end gap-1">
      <IssueButton agent={agent} />
      <RowActions
        name={name}
        buttons={buttons}
        menu={[
          leaving,
          ownership === 'system' ? manage.flat() : [{ label: t('Manage'), icon: Wrench, groups: manage }],
        ]}
      />
    </div>
  );
}

function useButtons(agent: AgentDirectoryRow): Action[] {
  const navigation = useScreenNavigation();
  const { actions } = useWorkspace();
  const { id, ownership, archived, status, defaultTask } = agent;
  const hasTask = defaultTask.trim() !== '';
  const run = {
    label: t('Run'),
    icon: Play,
    hint: hasTask ? t('Run saved task') : t('Talk to set a saved task first'),
    disabled: archived || !hasTask || status !== 'Ready',
    run: () => actions.runSavedTask(agent),
  };
  const talk = {
    label: t('Talk'),
    icon: MessageCircle,
    disabled: archived,
    run: () => navigation?.showConversation(id),
  };
  const output = { label: t('Output'), icon: FolderOpen, run: () => navigation?.open('output', { agentId: id }) };
  return [...(ownership === 'user' || hasTask ? [run] : []), talk, output];
}

/** What leads to another view of the agent. */
function useMenu({ id, name, archived }: AgentDirectoryRow): Action[] {
  const { open } = usePage();
  const navigation = useScreenNavigation();
  const leads = (place: 'improve' | 'analysis' | 'agentSettings', action: Omit<Action, 'run'>): Action[] =>
    navigation?.canOpen(place) ? [{ ...action, run: () => navigation.open(place, { agentId: id }) }] : [];
  return [
    { label: 'Export Agent', icon: Upload, run: () => open({ about: 'transfer', agentId: id }) },
    ...leads('improve', { label: t('Improve'), icon: Sparkles, disabled: archived }),
    ...leads('analysis', { label: t('Analyse'), name: t('Analyse {v0}', { v0: name }), icon: ChartColumn }),
    ...leads('agentSettings', { label: t('Settings'), name: t('Settings for {v0}', { v0: name }), icon: Settings2 }),
    {
      label: t('Schedule'),
      name: t('Schedules for {v0}', { v0: name }),
      icon: CalendarClock,
      run: () => open({ about: 'schedules', agentId: id }),
    },
  ];
}

/** What changes where and whether the agent is. */
function useManagement(agent: AgentDirectoryRow): Action[][] {
  const { open, library } = usePage();
  const busy = useStore(library, (state) => state.busy);
  const hasGroups = useStore(library, (state) => state.groups !== undefined);
  const remove = { label: t('Delete'), icon: Trash2, danger: true };
  if (agent.ownership === 'system') return [[{ ...remove, disabled: true, run: () => {} }]];
  return [
    [
      {
        label: t('Edit name and description'),
        icon: Pencil,
        disabled: busy,
        run: () => library.ask({ about: 'agent', agent }),
      },
      {
        label: t('Move to group'),
        icon: FolderInput,
        disabled: busy || !hasGroups,
        run: () => library.ask({ about: 'move', agents: [agent] }),
      },
      {
        label: agent.archived ? t('Restore Agent') : t('Archive Agent'),
        icon: agent.archived ? ArchiveRestore : Archive,
        disabled: busy || agent.status === 'Running',
        run: () => library.ask({ about: 'archive', agent }),
      },
    ],
    [{ ...remove, run: () => open({ about: 'deletion', agent }) }],
  ];
}
