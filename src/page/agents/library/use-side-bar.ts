import { useState } from 'react';

const KEY = 'agent-library-sidebar-collapsed';

function wasCollapsed(): boolean {
  try {
    return localStorage.getItem(KEY) === 'true';
  } catch {
    return false; // a closed storage
  }
}

/** Whether the groups stand beside the agents. The computer remembers it. */
export function useSideBar(): [isShown: boolean, toggle: () => void] {
  const [isShown, setShown] = useState(() => !wasCollapsed());
  const toggle = () => {
    setShown(!isShown);
    try {
      localStorage.setItem(KEY, String(isShown));
    } catch {
      // a closed or full storage: the next page shows them
    }
  };
  return [isShown, toggle];
}
