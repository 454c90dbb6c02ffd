import type { PartComponents } from '../shared/parts.js';
import type { DialogEntries, Screen, Tab } from '../shared/screen.js';

/** What the screens of the window have registered, all together. */
export interface Registry {
  /** In the order in which they are shown. */
  tabs: readonly Tab[];
  dialogs: DialogEntries;
  parts: PartComponents;
}

export const register = (screens: readonly Screen[]): Registry => ({
  tabs: screens.flatMap(({ tab }) => (tab?.Panel || tab?.Dialog ? tab : [])),
  dialogs: Object.assign({}, ...screens.map(({ dialogs }) => dialogs)),
  parts: Object.assign({}, ...screens.map(({ parts }) => parts)),
});
