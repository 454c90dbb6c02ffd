import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { useStore } from '../shared/store.js';
import type { Root } from './root/root.js';
import type { Screens } from './screens.js';

interface Props {
  root: Root;
  settings: SettingsSchema;
  screens: Screens;
}

/** The dialogs that stand above every screen. */
export function Dialogs({ root, settings, screens }: Props) {
  const { store, api, actions, directory, navigation, provider } = root;
  const configuring = useStore(store, (state) => state.tab === 'configuration');
  const status = useStore(store, (state) => state.provider);
  const analysis = useStore(store, (state) => state.analysis);
  const preview = useStore(store, (state) => state.preview);
  const setupAgent = useStore(store, (state) => state.setupAgent);
  const { Configuration, ExecutionAnalysis, OutputPreview, AgentSettings } = screens;

  return (
    <>
      {configuring && Configuration && (
        <Configuration
          api={api}
          settings={settings}
          providerStatus={status}
          onProviderChanged={(fresh) => provider.replace(fresh)}
          onClose={() => store.set({ tab: 'chat' })}
        />
      )}
      {analysis && ExecutionAnalysis && (
        <ExecutionAnalysis
          key={analysis.agentId}
          api={api}
          {...analysis}
          onClose={() => store.set({ analysis: undefined })}
          {...(OutputPreview && { onOutput: (path, sha) => navigation.preview(path, sha) })}
        />
      )}
      {preview && OutputPreview && (
        <OutputPreview
          api={api}
          path={preview.path}
          expectedSha={preview.sha}
          onClose={() => store.set({ preview: undefined })}
          onFollowup={(prompt, agentId) => actions.reportFollowup(prompt, agentId)}
        />
      )}
      {setupAgent && AgentSettings && (
        <AgentSettings
          key={setupAgent.id}
          api={api}
          agent={setupAgent}
          profiles={settings.modelProfiles}
          defaultTier={settings.defaultTier}
          onProfileChange={(agent, tier) => actions.changeProfile(agent, tier)}
          onClose={() => {
            store.set({ setupAgent: undefined });
            void directory.refresh();
          }}
        />
      )}
    </>
  );
}
