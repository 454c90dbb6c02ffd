/*
 * Frames the settings of one agent: it reads the details, shows them by category, and hands what
 * follows a save to SettingsDraft. Two sources are compared, the row that the workspace keeps
 * current and the details read when the dialog opened, which is how a change made elsewhere is
 * noticed. Saving comes first and a new avatar second, so a failed avatar leaves the settings
 * stored. The dialog is keyed by agent, so moving to another one starts with fresh state.
 */
import { useEffect, useState } from 'react';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Dialogs } from '../../shared/places.js';
import type { DialogProps } from '../../shared/screen.js';
import { ScreenNavigationContext, useScreenNavigation } from '../../shared/screen-navigation.js';
import { SettingsDraft } from '../../shared/settings/settings-draft.js';
import { SettingsNavigation } from '../../shared/settings/settings-navigation.js';
import { rowOf, useFact, useWorkspace } from '../../shared/workspace.js';
import { LeftOutFiles } from './left-out-files.js';
import { SettingsContent } from './settings-content.js';
import { useDetails } from './use-details.js';

type Props = DialogProps & Dialogs['agentSettings'];

/** What a person may decide about an agent. Everything waits for Save, which sends one change. */
export const AgentSettings = (props: Props) => <SettingsDialog key={props.agentId} {...props} />;

function SettingsDialog({ api, agentId, category, onClose }: Props) {
  useUiLocale();
  const { directory } = useWorkspace();
  // Read up here because the context is emptied for everything inside the dialog. The content gets
  // the answer as a prop, as it could not find it out for itself.
  const canImprove = useScreenNavigation()?.canOpen('improve') ?? false;
  const row = useFact((state) => rowOf(state, agentId));
  const { details, error, loading, reload } = useDetails(api, agentId);
  const [wantsAvatar, setWantsAvatar] = useState(false);
  const [isSaved, setSaved] = useState(false);
  const isGone = !row;
  // Closing changes state outside this component, so it waits for an effect instead of happening
  // during rendering. The effect also has to stand before the early return below, since hooks must
  // run in the same order each time.
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  if (!row) return null;

  // The refresh is not waited for, so the dialog closes at once.
  const close = () => {
    onClose();
    void directory.refresh();
  };
  const afterSave = async () => {
    // Marked before the avatar is asked for, because by now the settings are stored whether or not
    // that succeeds.
    setSaved(true);
    if (!wantsAvatar) return;
    // When this rejects, the wish for an avatar stays set, so the next Save tries it again.
    await refreshAvatar(api, agentId);
    setWantsAvatar(false);
  };
  // The dialog's own save also raises the row's revision, say to 5 while the details still stand
  // at 4. Without the check of isSaved, a person would be warned of their own change.
  const hasChanged = !isSaved && details && row.revision > details.agent.revision;
  return (
    <SettingsDraft
      api={api}
      title={t('Settings for {v0}', { v0: agentName(row) })}
      description={t('Inspect the saved definition and resources. Profile changes apply to the next message or run.')}
      onDone={close}
      afterSave={afterSave}
      disabled={loading || error !== ''}
      categorized
    >
      {/* Nothing in here leads away from what is being edited. */}
      <ScreenNavigationContext value={undefined}>
        {(error || hasChanged) && (
          <div className="px-6 pb-3">
            <Notice
              tone={error ? 'bad' : 'warn'}
              actions={
                <Button busy={loading} onClick={reload}>
                  {t('Reload details')}
                </Button>
              }
            >
              {error || t('This Agent was changed elsewhere. Reload it to save; your edits stay.')}
            </Notice>
          </div>
        )}
        <LeftOutFiles api={api} agentId={agentId} />
        <SettingsNavigation categories={categories} {...(category && { initial: category })}>
          {details ? (
            <SettingsContent
              api={api}
              row={row}
              details={details}
              canImprove={canImprove}
              wantsAvatar={wantsAvatar}
              onWantAvatar={setWantsAvatar}
            />
          ) : (
            loading && (
              <p role="status" className="mt-4 animate-late">
                {t('Loading agent details…')}
              </p>
            )
          )}
        </SettingsNavigation>
      </ScreenNavigationContext>
    </SettingsDraft>
  );
}

/**
 * The ids are what a caller passes as the category to open first. They stay literal types through
 * as const, so a misspelt one can be caught by the compiler.
 */
const categories = [
  { id: 'general', label: phrase('General') },
  { id: 'instructions', label: phrase('Instructions and task') },
  { id: 'model', label: phrase('Model settings') },
  { id: 'skills', label: phrase('Skills') },
  { id: 'tools', label: phrase('Tools and permissions') },
  { id: 'accounts', label: phrase('Accounts') },
  { id: 'advanced', label: phrase('Advanced and diagnostics') },
] as const;

/** Has a new picture chosen for what the agent is now. It rejects when the old one stays. */
async function refreshAvatar(api: Bridge, agentId: string): Promise<void> {
  // Inspected anew, because the save just before has raised the revision and the one in the
  // details would be refused.
  const { revision } = await ask(api, 'agents.inspect', { agentId });
  const { refreshed, reason } = await ask(api, 'agents.refreshIcon', { agentId, expectedRevision: revision });
  if (refreshed) return;
  // Thrown rather than returned, so that afterSave rejects and the dialog stays open with this
  // text.
  throw new Error(
    reason === 'kivo-not-configured'
      ? t('Avatar unchanged. Enable Agent avatars and configure Kivo in Configuration.')
      : t('Avatar unchanged. Kivo is unavailable; try again later.'),
  );
}
