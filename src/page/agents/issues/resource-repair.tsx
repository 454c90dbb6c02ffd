import { useMemo, useState } from 'react';
import { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { ResourceIssueSchema } from '../../../contracts/agents/agent-state.js';
import { type Bridge, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog } from '../../shared/kit/dialog.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { usePart } from '../../shared/parts.js';
import { readPages } from '../../shared/read-pages.js';
import { ScreenNavigationContext, useScreenNavigation } from '../../shared/screen-navigation.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { AgentConnections } from './agent-connections.js';
import { IssueList } from './issue-list.js';
import { RepairSettings } from './repair-settings.js';
import { useAgentNews } from './use-agent-news.js';
import { useResourceIssues } from './use-resource-issues.js';

/** What the user works on: the agent's settings of one kind, or who may use its accounts. */
export type RepairMode = 'inputs' | 'resources' | 'connection';

interface Props {
  api: Bridge;
  agentId: string;
  /** What the opener has told the user: the keyboard begins at the first of it. */
  known: readonly ResourceIssueSchema[];
  close: () => void;
  /** After everything has been looked at again. */
  changed: () => unknown;
}

/** All that an agent misses, each with the way to mend it. */
export function ResourceRepair({ api, agentId, known, close, changed }: Props) {
  useUiLocale();
  const { issues, error, refresh } = useResourceIssues(api, agentId);
  const shown = issues ?? known;
  const record = useReading(agentId, (signal) => readRecord(api, agentId, signal));
  const { refresh: reload, data: agent } = record;
  useAgentNews(api, agentId, reload);
  const { busy, act } = useAct();
  const [mode, setMode] = useState<RepairMode>();
  const navigation = useLeaving(close);
  const ConnectionPicker = usePart('ConnectionPicker');

  const recheck = async () => {
    await Promise.all([refresh(), reload()]);
    changed();
  };
  const failure = error || record.error;
  return (
    <ScreenNavigationContext value={navigation}>
      <Dialog
        title={t('Fix resource issues')}
        description={t(
          "Restore connection access or update this Agent's resources. History is preserved; tasks will not restart automatically.",
        )}
        onClose={close}
      >
        <div className="grid gap-4">
          {failure && <Notice tone="bad">{failure}</Notice>}
          {!agent && !record.error && (
            <p role="status" className="animate-late">
              {t('Loading agent details…')}
            </p>
          )}
          {shown.length > 0 && <IssueList issues={shown} onMode={setMode} />}
          {agent && issues?.length === 0 && !error && (
            <Notice tone="ok">{t('No resource issues detected. Live service access is checked when used.')}</Notice>
          )}
          <div className="flex flex-wrap gap-2">
            <Button look="line" size="md" busy={busy} onClick={() => act('checking', recheck)}>
              {t('Recheck resources')}
            </Button>
            <Button look="line" size="md" onClick={() => setMode('resources')}>
              {t('Review enabled resources')}
            </Button>
            <Button look="line" size="md" aria-pressed={mode === 'connection'} onClick={() => setMode('connection')}>
              {t('Account permissions')}
            </Button>
          </div>
          {agent && mode === 'connection' && (
            <>
              {ConnectionPicker && navigation && (
                <div className="-mx-3">
                  <ConnectionPicker agentId={agentId} />
                </div>
              )}
              <AgentConnections key={`${agent.id} ${agent.revision}`} api={api} agent={agent} initiallyOpen />
            </>
          )}
        </div>
      </Dialog>
      {agent && (mode === 'inputs' || mode === 'resources') && (
        <RepairSettings api={api} agent={agent} mode={mode} onDone={() => setMode(undefined)} afterSave={recheck} />
      )}
    </ScreenNavigationContext>
  );
}

/** The ways to other screens close the dialog first, which would cover them. */
function useLeaving(close: () => void) {
  const navigation = useScreenNavigation();
  return useMemo(
    () =>
      navigation && {
        ...navigation,
        openAccount: (connectionId: string) => {
          close();
          navigation.openAccount(connectionId);
        },
        openResources: (section: Parameters<typeof navigation.openResources>[0]) => {
          close();
          navigation.openResources(section);
        },
      },
    [navigation, close],
  );
}

const readRecord = async (api: Bridge, agentId: string, signal: AbortSignal): Promise<AgentRecordSchema> =>
  readPages(api, 'agents.inspect', { agentId }, signal)
    .then((json) => AgentRecordSchema.parse(JSON.parse(json)))
    .catch(otherwise(t('Could not load resource settings.')));
