import { type Parts, part } from '../shared/parts.js';
import type { Screen } from '../shared/screen.js';

/** No tab of its own: conversations and analyses show what came out of them. */
export const results: Screen = {
  parts: {
    OutputCard: part<Parts['OutputCard']>(async () => (await import('./result-card.js')).ResultCard),
    PreviewCard: part(async () => (await import('./preview-card.js')).PreviewCard),
  },
};
