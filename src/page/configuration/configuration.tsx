import { useUiLocale } from '../shared/language/locale.js';
import { phrase, t } from '../shared/language/translate.js';
import type { DialogProps } from '../shared/screen.js';
import { SettingsDraft } from '../shared/settings/settings-draft.js';
import { SettingsNavigation, SettingsPanel } from '../shared/settings/settings-navigation.js';
import { useFact, useSettings, useWorkspace } from '../shared/workspace.js';
import { CacheSettings } from './cache-settings.js';
import { DesktopSettings } from './desktop-settings.js';
import { AgentEvaluation } from './evaluation/agent-evaluation.js';
import { ExecutionSettings } from './execution-settings.js';
import { KivoSettings } from './kivo-settings.js';
import { PiRuntimeSettings } from './pi-runtime-settings.js';
import { ModelProvider } from './provider/model-provider.js';
import { WorkspaceSettings } from './workspace-settings.js';

/** The settings of the application. Preferences wait for Save; keys and the sign-in act at once. */
export function Configuration({ api, onClose }: DialogProps) {
  useUiLocale();
  const settings = useSettings();
  const status = useFact(({ provider }) => provider);
  const category = useFact(({ visits }) => visits.configuration?.target.category);
  const { provider } = useWorkspace();
  return (
    <SettingsDraft
      api={api}
      title={t('Configuration')}
      description={t('Preference changes use Save. API key and Pi runtime actions have their own buttons.')}
      onDone={onClose}
      categorized
      keepAs="configuration"
    >
      <SettingsNavigation categories={categories} initial={category}>
        <SettingsPanel category="general">
          <WorkspaceSettings settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="models">
          <ModelProvider api={api} status={status} onChanged={(fresh) => provider.replace(fresh)} />
        </SettingsPanel>
        <SettingsPanel category="notifications">
          <DesktopSettings api={api} settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="execution">
          <ExecutionSettings settings={settings} />
          <CacheSettings api={api} settings={settings} />
        </SettingsPanel>
        <SettingsPanel category="advanced">
          <PiRuntimeSettings api={api} />
          <KivoSettings settings={settings} status={status} />
          <AgentEvaluation api={api} status={status} />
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
