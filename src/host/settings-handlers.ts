import { settings } from '../contracts/settings.js';
import { serve } from './serve.js';
import { type SettingsServices, updateSettings } from './settings-update.js';

export const settingsHandlers = (services: SettingsServices) =>
  serve(settings, {
    'settings.get': async () => services.store.get(),
    'settings.update': (patch) => updateSettings(services, patch),
  });
