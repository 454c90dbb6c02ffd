import type { ReactNode } from 'react';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { AgentNames } from '../shared/agent-names.js';
import { removalTexts } from './removal-texts.js';

/** What would be removed, and what else that would change. */
export function RemovalImpact({ preview }: { preview: Data<'connections.removal.preview'> }) {
  const { kind, label, agents, schedules, blocker } = preview;
  const isAccount = kind === 'connection';
  return (
    <div className="grid gap-3 text-pretty wrap-anywhere select-text">
      <p className="font-semibold">{label}</p>
      <p className="text-ink-2">{t(removalTexts[kind].meaning)}</p>
      {agents.length > 0 && (
        <Affected heading={t('Affected Agents')}>
          {agents.map(({ id, name, removeConnector }) => (
            <li key={id}>
              <AgentNames names={[name]} />
              <span className="text-ink-2">
                {removeConnector
                  ? t(' — service tool also removed')
                  : t(' — account assignment or retained data affected')}
              </span>
            </li>
          ))}
        </Affected>
      )}
      {isAccount && agents.length === 0 && <p>{t('No Agent assignments in this workspace are affected.')}</p>}
      {schedules.length > 0 && (
        <Affected heading={t('Schedules that will be paused')}>
          {schedules.map(({ id, name }) => (
            <li key={id}>{name}</li>
          ))}
        </Affected>
      )}
      {isAccount && (
        <p className="text-ink-2">
          {t(
            'History and outputs are kept. Agents retaining data from this account may need a new session or further setup. Reconnecting does not automatically restore assignments or resume schedules.',
          )}
        </p>
      )}
      {blocker && <Notice tone="bad">{blocker}</Notice>}
    </div>
  );
}

const Affected = ({ heading, children }: { heading: string; children: ReactNode }) => (
  <div className="grid gap-1">
    <h3 className="font-semibold">{heading}</h3>
    <ul className="list-disc pl-5">{children}</ul>
  </div>
);
