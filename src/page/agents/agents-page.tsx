import { CalendarClock, Download, Plus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { create } from '../shared/chat-target.js';
import { Button, type ButtonProps } from '../shared/kit/button.js';
import { PageFrame } from '../shared/kit/page-frame.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { part } from '../shared/parts.js';
import type { PanelProps } from '../shared/screen.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import type { Store } from '../shared/store.js';
import { useActive } from '../shared/use-active.js';
import { useWorkspace } from '../shared/workspace.js';
import { AgentList } from './agent-list.js';
import { DeleteAgent } from './delete-agent.js';
import { Library } from './library/library.js';
import type { LibraryView } from './library/library-view.js';
import { OrganizingDialog } from './library/organizing-dialog.js';
import { SideBar } from './library/side-bar.js';
import { useSideBar } from './library/use-side-bar.js';
import { PageContext, type PageDialog, SchedulesContext } from './page-context.js';
import { SchedulesDialog } from './schedules/schedules-dialog.js';
import { AgentTransferDialog } from './transfer/agent-transfer-dialog.js';
import { useSchedules } from './use-schedules.js';

const ResourceRepair = part(async () => (await import('./issues/resource-repair.js')).ResourceRepair);

interface Props extends PanelProps {
  view: Store<LibraryView>;
}

/** Every agent of the workspace, and what can be done with it. */
export function AgentsPage({ api, view }: Props) {
  useUiLocale();
  const { directory } = useWorkspace();
  const navigation = useScreenNavigation();
  const [library] = useState(() => new Library(api, directory, view));
  const active = useActive();
  useEffect(() => (active ? library.start() : undefined), [library, active]);
  const [hasSideBar, toggleSideBar] = useSideBar();
  const [dialog, setDialog] = useState<PageDialog>();
  const schedules = useSchedules(api);
  const { refresh } = schedules;
  const page = useMemo(() => {
    const open = (next?: PageDialog) => {
      setDialog(next);
      refresh();
    };
    return { api, library, open, close: () => open() };
  }, [api, library, refresh]);

  return (
    <PageContext value={page}>
      <SchedulesContext value={schedules}>
        {/* In a very low window, as at 250 % zoom, the page scrolls: the table alone would show half a row. */}
        <div className="flex min-h-130 flex-1">
          {hasSideBar && <SideBar library={library} />}
          <div className="flex min-w-0 flex-1 flex-col">
            <PageFrame
              caption={t('YOUR WORKSPACE')}
              heading={t('Agents')}
              description={t('People set the direction. Agents do the work.')}
              actions={
                <>
                  <PageButton icon={Download} onClick={() => page.open({ about: 'transfer' })}>
                    Import Agent
                  </PageButton>
                  <PageButton icon={CalendarClock} onClick={() => page.open({ about: 'schedules' })}>
                    {t('Manage schedules')}
                  </PageButton>
                  <PageButton icon={Plus} look="solid" onClick={() => navigation?.showConversation(create.id)}>
                    {t('Add Agent')}
                  </PageButton>
                </>
              }
            >
              <AgentList library={library} hasSideBar={hasSideBar} onSideBar={toggleSideBar} />
            </PageFrame>
          </div>
        </div>
        <OrganizingDialog api={api} library={library} />
        {dialog?.about === 'deletion' && <DeleteAgent agent={dialog.agent} onClose={page.close} />}
        {dialog?.about === 'schedules' && <SchedulesDialog api={api} agentId={dialog.agentId} onClose={page.close} />}
        {dialog?.about === 'repair' && (
          <ResourceRepair
            api={api}
            agentId={dialog.agentId}
            known={dialog.known}
            close={page.close}
            changed={refresh}
          />
        )}
        {dialog?.about === 'transfer' && (
          <AgentTransferDialog api={api} agentId={dialog.agentId} onClose={page.close} />
        )}
      </SchedulesContext>
    </PageContext>
  );
}

/** In a narrow window the icon of the button has to do. */
const PageButton = ({ children, ...rest }: Omit<ButtonProps, 'children'> & { children: string }) => (
  <Button look="line" size="md" title={children} {...rest}>
    <span className="max-[720px]:sr-only">{children}</span>
  </Button>
);
