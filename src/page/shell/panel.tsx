import { type ReactNode, Suspense, useState } from 'react';
import { Boundary } from '../shared/kit/boundary.js';
import { TabPanel } from '../shared/kit/tabs.js';
import { ActiveTab } from '../shared/use-active.js';

interface Props {
  id: string;
  shown: boolean;
  /** The user presses a key or a button in the panel. */
  onUse?: () => void;
  children: ReactNode;
}

/** What a tab shows: loaded when it is first opened, kept as it is while another one is in front. */
export function Panel({ id, shown, onUse, children }: Props) {
  const [opened, setOpened] = useState(shown);
  if (shown && !opened) setOpened(true);
  return (
    <TabPanel value={id} hidden={!shown} className="min-h-0 flex-1">
      {opened && (
        <ActiveTab value={shown}>
          <Boundary>
            <Suspense>
              <div
                className="relative flex h-full flex-col overflow-y-auto"
                onPointerDownCapture={onUse}
                onKeyDownCapture={onUse}
              >
                {children}
              </div>
            </Suspense>
          </Boundary>
        </ActiveTab>
      )}
    </TabPanel>
  );
}
