import type { Handlers } from '../contracts/operation.js';
import type { settings } from '../contracts/settings.js';
import type { Call } from './call.js';
import { type SettingsServices, updateSettings } from './settings-update.js';

export const settingsHandlers = (services: SettingsServices): Handlers<typeof settings, Call> => ({
  'settings.get': async () => services.store.get(),
  'settings.update': (patch) => updateSettings(services, patch),
});
