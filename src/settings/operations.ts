import { serve } from '../contracts/serve.js';
import { settings } from '../contracts/settings/settings.js';
import { type SettingsServices, updateSettings } from './settings-update.js';

export const settingsHandlers = (services: SettingsServices) =>
  serve(settings, {
    'settings.get': async () => services.store.get(),
    'settings.update': (patch) => updateSettings(services, patch),
  });
