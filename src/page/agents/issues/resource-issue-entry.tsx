import { useState } from 'react';
import type { ResourceIssueSchema } from '../../../contracts/agents/agent-state.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Names } from '../../shared/kit/names.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { part } from '../../shared/parts.js';
import { useResourceIssues } from './use-resource-issues.js';

const ResourceRepair = part(async () => (await import('./resource-repair.js')).ResourceRepair);

interface Props {
  api: Bridge;
  agentId: string;
  refreshKey: string;
}

/** What else an agent misses is no reason to disturb a conversation. */
export const concernsAccount = ({ affectsSelectedAccount }: ResourceIssueSchema): boolean =>
  affectsSelectedAccount === true;

/** Says in a conversation that the agent has lost an account, until that is mended or the user wants to hear no more. */
export function ResourceIssueEntry({ api, agentId, refreshKey }: Props) {
  const { issues = [], refresh } = useResourceIssues(api, agentId, refreshKey);
  const [isRepairing, setRepairing] = useState(false);
  const counted = issues.filter(concernsAccount);
  const signature = JSON.stringify([agentId, counted.map((issue) => JSON.stringify(issue)).sort()]);
  const [hidden, setHidden] = useState('');
  if (hidden && hidden !== signature) setHidden('');
  if (counted.length === 0 && !isRepairing) return null;

  const close = () => {
    setRepairing(false);
    void refresh();
  };
  const names = [...new Set(counted.map(({ resource }) => resource))];
  return (
    <>
      <FocusKeeper className="grid outline-0">
        {hidden ? (
          <Button size="xs" onClick={() => setHidden('')} className="justify-self-end">
            {t('Show resource issues')}
          </Button>
        ) : (
          <section aria-label={t('Resource issues')}>
            <Notice
              tone="warn"
              actions={
                <>
                  <Button onClick={() => setRepairing(true)}>{t('Fix resource issues')}</Button>
                  <Button onClick={() => setHidden(signature)}>{t('Hide notice')}</Button>
                </>
              }
            >
              <span className="line-clamp-3">
                <b className="font-medium">{t('Connection accounts need attention')}</b> · <Names names={names} />
              </span>
            </Notice>
          </section>
        )}
      </FocusKeeper>
      {isRepairing && <ResourceRepair api={api} agentId={agentId} known={issues} close={close} changed={refresh} />}
    </>
  );
}
