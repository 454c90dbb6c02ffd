import { createContext, use, useSyncExternalStore } from 'react';

/** False in a tab that stays mounted behind another one. */
export const ActiveTab = createContext(true);

const subscribe = (listener: () => void) => {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
};

/** Whether anybody can see the view. What is hidden asks the host for nothing. */
export const useActive = (): boolean => {
  const shown = useSyncExternalStore(subscribe, () => document.visibilityState === 'visible');
  return use(ActiveTab) && shown;
};
