import { accounts } from './accounts.js';
import { activity } from './activity.js';
import { agentAccounts } from './agent-accounts.js';
import { agentSettings } from './agent-settings.js';
import { agents } from './agents.js';
import { chat } from './chat.js';
import { configuration } from './configuration.js';
import { connectedServices } from './connected-services.js';
import { improvement } from './improvement.js';
import { journey } from './journey.js';
import { kit } from './kit.js';
import { library } from './library.js';
import { outputs } from './outputs.js';
import { plugins } from './plugins.js';
import { providers } from './providers.js';
import { reports } from './reports.js';
import { resources } from './resources.js';
import { schedules } from './schedules.js';
import { setupGuide } from './setup-guide.js';
import { shell } from './shell.js';
import { shortcuts } from './shortcuts.js';
import { skills } from './skills.js';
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
  agentAccounts,
  improvement,
  library,
  schedules,
  providers,
  configuration,
  reports,
  resources,
  journey,
  skills,
  plugins,
  accounts,
  connectedServices,
  setupGuide,
  outputs,
  shortcuts,
];

/** Every text of the page in Traditional Chinese, by its exact English one. */
export const zhTW: ReadonlyMap<string, string> = new Map(catalogues.flatMap((catalogue) => Object.entries(catalogue)));
