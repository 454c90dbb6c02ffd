import { useState } from 'react';
import { recall, remember } from '../../shared/remember.js';

const KEY = 'agent-library-sidebar-collapsed';
/** Beside them, the agents of a narrower window would have no room. */
const ROOM_PX = 720;

/** Whether the groups stand beside the agents. The computer remembers what the user has chosen. */
export function useSideBar(): [isShown: boolean, toggle: () => void] {
  const [isShown, setShown] = useState(() => !(recall<boolean>(KEY) ?? innerWidth < ROOM_PX));
  const toggle = () => {
    setShown(!isShown);
    remember(KEY, isShown);
  };
  return [isShown, toggle];
}
