import type { ComponentType } from 'react';
import { create } from '../shared/chat-target.js';
import { Button } from '../shared/kit/button.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import { orderRecent } from '../shared/recent.js';
import { useStore } from '../shared/store.js';
import { AgentConversation } from './conversation.js';
import type { Root } from './root/root.js';
import { recencyKey, rowOf, workspaceOf } from './root/state.js';
import type { AgentsTableProps, Screens } from './screens.js';

interface Props {
  root: Root;
  screens: Screens;
}

/** One agent's conversation, or all agents. */
export function AgentsTab({ root, screens }: Props) {
  const selected = useStore(root.store, (state) => state.selected);
  const workspace = useStore(root.store, (state) => workspaceOf(state.settings));
  const { AgentChat, AgentsTable } = screens;
  if (selected && AgentChat) {
    return <AgentConversation key={selected.id} root={root} screens={screens} Chat={AgentChat} target={selected} />;
  }
  return AgentsTable && <AgentsPage key={workspace} root={root} screens={screens} Table={AgentsTable} />;
}

function AgentsPage({ root, screens, Table }: Props & { Table: ComponentType<AgentsTableProps> }) {
  const { store, api, directory, navigation, actions } = root;
  const settings = useStore(store, (state) => state.settings);
  const agents = useStore(store, (state) => state.agents);
  const error = useStore(store, (state) => state.directoryError);
  const loading = useStore(store, (state) => state.directoryLoading);
  const libraryView = useStore(store, (state) => state.libraryView);
  if (!settings) return null;
  const recent = orderRecent(
    agents.filter(({ archived }) => !archived).map((row) => ({ id: row.id, title: row.name, row })),
    recencyKey(store.state),
  );

  return (
    <>
      {error && (
        <div className="px-6 pt-4">
          <Notice tone="bad" actions={<Button onClick={() => void directory.refresh()}>{t('Retry')}</Button>}>
            {error}
          </Notice>
        </div>
      )}
      {loading && (
        <p role="status" className="absolute top-2 right-6 animate-late text-xs text-ink-3">
          {t('Refreshing Agents…')}
        </p>
      )}
      <Table
        api={api}
        agents={agents}
        libraryView={[libraryView, (view) => store.set({ libraryView: view })]}
        recentAgents={recent.map(({ row }) => row)}
        profiles={settings.modelProfiles}
        defaultTier={settings.defaultTier}
        onChanged={() => void directory.refresh()}
        onAdd={() => navigation.openConversation(rowOf(store.state, create.id) ?? create)}
        onTalk={(agent) => navigation.openConversation(agent)}
        onRun={(agent) => actions.runSavedTask(agent)}
        onDelete={(agent) => actions.deleteAgent(agent)}
        onProfileChange={(agent, tier) => actions.changeProfile(agent, tier)}
        {...(screens.OutputBrowser && { onOutput: (agent) => navigation.showOutput(agent) })}
        {...(screens.OutputPreview && { onScheduleOutput: (path, sha) => navigation.preview(path, sha) })}
        {...(screens.ExecutionAnalysis && {
          onAnalyse: ({ id, name }) => navigation.analyse(id, name),
          onScheduleAnalyse: (id, executionId) =>
            navigation.analyse(id, rowOf(store.state, id)?.name ?? id, executionId),
        })}
      />
    </>
  );
}
