import { phrase } from '../shared/language/translate.js';
import type { Screen } from '../shared/screen.js';

/** Its tab is there as soon as it has a panel. */
export const resources: Screen = { tab: { id: 'connections', label: phrase('Resources') } };
