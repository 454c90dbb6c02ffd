import { part } from '../shared/parts.js';
import type { Screen } from '../shared/screen.js';

/** No tab of its own: other screens show reports. */
export const reports: Screen = {
  parts: { InteractiveReport: part(async () => (await import('./interactive-report.js')).InteractiveReport) },
};
