import { RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { PageFrame } from '../../shared/kit/page-frame.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { RecentItemPicker } from '../../shared/recent-item-picker.js';
import { recentItems } from '../../shared/recent-list.js';
import { useStore } from '../../shared/store.js';
import { useAct } from '../../shared/use-act.js';
import { useActive } from '../../shared/use-active.js';
import { useFact } from '../../shared/workspace.js';
import { CleanAll } from './clean-all.js';
import { GroupCards } from './group-cards.js';
import { GroupFiles } from './group-files.js';
import { groupName } from './group-name.js';
import { OutputView } from './output-view.js';

interface Props {
  api: Bridge;
  /** Whose files are shown first. */
  agentId: string | undefined;
}

/** Everything that agents and the user have published. */
export function OutputBrowser({ api, agentId }: Props) {
  useUiLocale();
  const [view] = useState(() => new OutputView(api, agentId));
  const active = useActive();
  useEffect(() => (active ? view.start() : undefined), [view, active]);
  const agents = useFact((state) => state.agents);
  const { group, entries, isComplete, error, selected } = useStore(view, (state) => state);
  const acts = useAct();
  const name = group !== undefined && groupName(agents, group);
  const load = useMemo(
    () =>
      recentItems(
        entries.flatMap(({ path, kind, updatedAt, attribution }) => {
          if (kind !== 'file') return [];
          const owner = attribution?.agentId;
          return {
            id: path,
            title: shownPath(path),
            isPath: true,
            at: updatedAt,
            preview: owner ? groupName(agents, owner) : undefined,
          };
        }),
      ),
    [entries, agents],
  );

  return (
    <PageFrame
      caption={t('THE WORK, COLLECTED')}
      heading={name ? t('{v0} · Output', { v0: name }) : t('Output')}
      description={name || t('Browse results by agent.')}
      actions={
        <>
          {group !== undefined && <CleanAll api={api} view={view} acts={acts} />}
          <Button icon={RefreshCw} onClick={() => view.refresh()}>
            {t('Refresh output')}
          </Button>
          <RecentItemPicker
            label={t('Recent reports')}
            value={selected}
            disabled={!isComplete || error !== ''}
            loadKey={entries}
            load={load}
            onSelect={({ id }) => (group === undefined ? view.find(id) : view.select(id))}
          />
        </>
      }
    >
      {acts.notice && <Notice tone="ok">{acts.notice}</Notice>}
      {acts.error && <Notice tone="bad">{acts.error}</Notice>}
      {error && <Notice tone="bad">{error}</Notice>}
      <FocusKeeper className="flex min-h-0 flex-1 flex-col gap-4 outline-0 max-[900px]:min-h-max">
        {group === undefined ? <GroupCards view={view} /> : <GroupFiles api={api} view={view} acts={acts} />}
      </FocusKeeper>
    </PageFrame>
  );
}
