import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';

interface Props {
  agent: AgentRecordSchema;
  instructions: string;
  canImprove: boolean;
}

/** What the agent is told. It is changed in a conversation, not here. */
export const SavedTexts = ({ agent, instructions, canImprove }: Props) => (
  <>
    {(canImprove || agent.ownership === 'user') && (
      <p className="mt-4 text-pretty text-ink-2">
        {canImprove
          ? t(
              'To change instructions or the saved task, save or cancel settings, then open Improve from the Agent menu.',
            )
          : t('To change instructions or the saved task, tell Create agent what you would like.')}
      </p>
    )}
    <Card title={t('Instructions')}>
      {instructions ? (
        <TextView label={t('Instructions')}>{instructions}</TextView>
      ) : (
        <p>{t('No instructions saved.')}</p>
      )}
    </Card>
    <Card title={t('Saved task')}>
      <p className="wrap-anywhere whitespace-pre-line">{agent.defaultTask || t('None')}</p>
    </Card>
    <Card title={t('Output rules')}>
      <p className="wrap-anywhere whitespace-pre-line">{agent.outputRules || t('None')}</p>
    </Card>
  </>
);
