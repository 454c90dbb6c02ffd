import { useState } from 'react';
import { useMedia } from '../../shared/kit/use-media.js';
import { recall, remember } from '../../shared/remember.js';

const KEY = 'agent-library-sidebar-collapsed';

/** Whether the groups stand beside the agents: as the user has chosen on this computer, or where both have room. */
export function useSideBar(): [isShown: boolean, toggle: () => void] {
  const isNarrow = useMedia('(width < 720px)');
  const [chosen, setChosen] = useState(() => recall<boolean>(KEY));
  const isCollapsed = chosen ?? isNarrow;
  const toggle = () => {
    setChosen(!isCollapsed);
    remember(KEY, !isCollapsed);
  };
  return [!isCollapsed, toggle];
}
