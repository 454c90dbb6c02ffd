import { phrase } from '../shared/language/translate.js';
import { part } from '../shared/parts.js';
import { lazily, type Screen } from '../shared/screen.js';

export const outputs: Screen = {
  tab: {
    id: 'output',
    label: phrase('Output'),
    Panel: lazily(async () => (await import('./browser/output-tab.js')).OutputTab),
  },
  dialogs: {
    preview: {
      title: phrase('Output preview'),
      Dialog: lazily(async () => (await import('./preview/output-preview-dialog.js')).OutputPreviewDialog),
    },
  },
  parts: { OutputPage: part(async () => (await import('./preview/output-page.js')).OutputPage) },
};
