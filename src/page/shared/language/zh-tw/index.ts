import { activity } from './activity.js';
import { agentSettings } from './agent-settings.js';
import { agents } from './agents.js';
import { chat } from './chat.js';
import { configuration } from './configuration.js';
import { kit } from './kit.js';
import { library } from './library.js';
import { outputs } from './outputs.js';
import { providers } from './providers.js';
import { reports } from './reports.js';
import { schedules } from './schedules.js';
import { shell } from './shell.js';
import { shortcuts } from './shortcuts.js';
import { states } from './states.js';

/** One for each group of screens, so that a text is easily found. */
export const catalogues: readonly Readonly<Record<string, string>>[] = [
  kit,
  states,
  shell,
  chat,
  activity,
  agents,
  agentSettings,
  library,
  schedules,
  providers,
  configuration,
  reports,
  outputs,
  shortcuts,
];

/** Every text of the page in Traditional Chinese, by its exact English one. */
export const zhTW: ReadonlyMap<string, string> = new Map(catalogues.flatMap((catalogue) => Object.entries(catalogue)));
