import { useUiLocale } from '../../shared/language/locale.js';
import { phrase, t } from '../../shared/language/translate.js';
import { SettingsDraft } from '../../shared/settings/settings-draft.js';
import { SettingsNavigation, SettingsPanel } from '../../shared/settings/settings-navigation.js';
import type { ConfigurationProps } from '../screens.js';
import { CacheSettings } from './cache-settings.js';
import { DesktopSettings } from './desktop-settings.js';
import { ExecutionSettings } from './execution-settings.js';
import { KivoSettings } from './kivo-settings.js';
import { ModelProvider } from './provider/model-provider.js';
import { WorkspaceSettings } from './workspace-settings.js';

/** The settings of the application. Preferences wait for Save; keys and the sign-in act at once. */
export function Configuration({ api, settings, providerStatus, onProviderChanged, onClose }: ConfigurationProps) {
  useUiLocale();
  return (
    <SettingsDraft
      api={api}
      title={t('Configuration')}
      description={t('Preference changes use Save. API key and Pi runtime actions have their own buttons.')}
      onDone={onClose}
      categorized
    >
      <SettingsNavigation categories={categories}>
        <SettingsPanel category="general">
          <WorkspaceSettings settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="models">
          <ModelProvider api={api} status={providerStatus} onChanged={onProviderChanged} />
        </SettingsPanel>
        <SettingsPanel category="notifications">
          <DesktopSettings api={api} settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="execution">
          <ExecutionSettings settings={settings} />
          <CacheSettings api={api} settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="advanced">
          <KivoSettings settings={settings} status={providerStatus} />
        </SettingsPanel>
      </SettingsNavigation>
    </SettingsDraft>
  );
}

const categories = [
  { id: 'general', label: phrase('General') },
  { id: 'models', label: phrase('Model provider') },
  { id: 'notifications', label: phrase('Background and notifications') },
  { id: 'execution', label: phrase('Execution') },
  { id: 'advanced', label: phrase('Advanced') },
] as const;
