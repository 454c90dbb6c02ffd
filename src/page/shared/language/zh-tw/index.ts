import { activity } from './activity.js';
import { agents } from './agents.js';
import { chat } from './chat.js';
import { configuration } from './configuration.js';
import { kit } from './kit.js';
import { outputs } from './outputs.js';
import { providers } from './providers.js';
import { reports } from './reports.js';
import { shell } from './shell.js';
import { states } from './states.js';

/** One for each group of screens, so that a text is easily found. */
export const catalogues: readonly Readonly<Record<string, string>>[] = [
  kit,
  states,
  shell,
  chat,
  activity,
  agents,
  providers,
  configuration,
  reports,
  outputs,
];

/** Every text of the page in Traditional Chinese, by its exact English one. */
export const zhTW: ReadonlyMap<string, string> = new Map(catalogues.flatMap((catalogue) => Object.entries(catalogue)));
