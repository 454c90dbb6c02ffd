import { phrase } from '../shared/language/translate.js';
import { lazily, type Screen } from '../shared/screen.js';

export const configuration: Screen = {
  tab: {
    id: 'configuration',
    label: phrase('Configuration'),
    Dialog: lazily(async () => (await import('./configuration.js')).Configuration),
  },
};
