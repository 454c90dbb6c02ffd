import { phrase } from '../shared/language/translate.js';
import { part } from '../shared/parts.js';
import { lazily, type Screen } from '../shared/screen.js';

export const resources: Screen = {
  tab: {
    id: 'connections',
    label: phrase('Resources'),
    Panel: lazily(async () => (await import('./resources-tab.js')).ResourcesTab),
  },
  parts: {
    ApplicationConnectionAccess: part(
      async () => (await import('./access/application-connection-access.js')).ApplicationConnectionAccess,
    ),
  },
};
