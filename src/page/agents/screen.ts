import { phrase } from '../shared/language/translate.js';
import { lazily, type Screen } from '../shared/screen.js';

export const agents: Screen = {
  tab: {
    id: 'agents',
    label: phrase('Agents'),
    Panel: lazily(async () => (await import('./agents-tab.js')).AgentsTab),
    isShown: ({ selected }) => selected !== undefined, // there is no page of all agents yet
  },
};
