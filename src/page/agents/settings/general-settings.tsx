/*
 * Shows who the agent is and what it is for, and lets a person decide on fresh sessions and a new
 * avatar. The two choices travel differently: the session setting is a draft that becomes part of
 * the saved change, while the wish for an avatar is handed up to the parent and never enters that
 * change. For a system agent the name comes from the directory row and the purpose goes through
 * translation; for others both appear as saved.
 */
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { useDraft } from '../../shared/settings/use-draft.js';
import { agentChange } from './agent-change.js';

interface Props {
  row: AgentDirectoryRow;
  agent: AgentRecordSchema;
  /**
   * Kept by the parent, because the avatar is requested only after the save has gone through.
   */
  wantsAvatar: boolean;
  onWantAvatar: (wanted: boolean) => void;
}

export function GeneralSettings({ row, agent, wantsAvatar, onWantAvatar }: Props) {
  // Ticking the box and unticking it again ends at the saved value, and then the request below
  // yields nothing to send.
  const [isFresh, setFresh] = useDraft(agent.new);
  // Decides that no new avatar is offered, since those of system agents are protected.
  const isSystem = agent.ownership === 'system';
  return (
    <>
      <SettingDraft
        value={isFresh}
        request={() => (isFresh === agent.new ? undefined : agentChange(agent, { new: isFresh }))}
      />
      <Card title={t('General')}>
        <Checkbox checked={isFresh} onChange={setFresh}>
          {t('Start a new session for each manual or scheduled run')}
        </Checkbox>
        <div className="flex items-center gap-3">
          <AgentAvatar target={{ ...row, icon: agent.icon }} size="lg" />
          <div className="min-w-0">
            <p className="font-semibold wrap-anywhere">{agentName(isSystem ? row : { ...row, name: agent.name })}</p>
            <p className="text-xs text-ink-3">
              {isSystem ? t('System agent · protected definition and avatar') : t('User agent')} ·{' '}
              {t('Saved definition')}
            </p>
          </div>
        </div>
        {!isSystem && (
          <Checkbox checked={wantsAvatar} onChange={onWantAvatar}>
            {t('Regenerate avatar on Save')}
          </Checkbox>
        )}
        <p className="text-pretty text-ink-2">
          {t(
            'A saved definition does not verify task readiness. Check tools, permissions and accounts, then test the task.',
          )}
        </p>
      </Card>
      <Card title={t('Purpose')}>
        <p className="text-pretty wrap-anywhere whitespace-pre-line">
          {(isSystem ? t(agent.purpose) : agent.purpose) || t('No purpose saved.')}
        </p>
      </Card>
    </>
  );
}
