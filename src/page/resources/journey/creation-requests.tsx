import { CircleDashed, CirclePause, MessagesSquare, RefreshCw } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { Notice } from '../../shared/kit/notice.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { RemoveConnection } from '../connections/remove-connection.js';
import { AccountRow } from '../shared/account-row.js';
import type { Creation, CreationView } from './journey-facts.js';
import { readCreations } from './read-creations.js';

export type { CreationView };

interface Props {
  api: Bridge;
  /** Opens the journey of a request. */
  onOpen?: ((creation: Creation) => void) | undefined;
  /** Hears of every list that differs from the last one. */
  onViewsChange?: ((views: readonly CreationView[]) => void) | undefined;
  /** Accounts that wait for their setup, too. */
  pendingAccounts?: ReactNode;
  /** The services that have a card of their own. */
  newActions?: ReactNode;
}

/** Where connections come from: the services that are known, and what the user has begun. */
export function ConnectionCreationRequests({ api, onOpen, onViewsChange, pendingAccounts, newActions }: Props) {
  const {
    data: views,
    error: unread,
    refresh,
  } = useReading('creations', (signal) => readCreations(api, signal), 3_000);
  const { busy, act } = useAct<'refreshing'>();
  useEffect(() => {
    if (views) onViewsChange?.(views);
  }, [views, onViewsChange]);
  const unfinished = views?.filter(({ phase, creation }) => phase !== 'complete' && creation.state !== 'cancelled');
  return (
    <>
      {newActions && (
        <Section title={t('System connections')} hint={t('Built-in services with dedicated sign-in and settings.')}>
          {newActions}
        </Section>
      )}
      <Section
        title={t('CLI, API and reference documentation')}
        hint={t(
          'Custom CLI tools (cli:<executable>), OpenAPI specifications, and technical manuals are managed in Resources → Skills with progressive section and chapter navigation.',
        )}
      >
        {null}
      </Section>
      {unread && <Notice tone="bad">Connection requests could not be loaded.</Notice>}
      <Section
        title="Setup in progress"
        actions={
          <Button icon={RefreshCw} busy={busy} onClick={() => act('refreshing', async () => void (await refresh()))}>
            Refresh requests
          </Button>
        }
      >
        {unfinished && unfinished.length > 0 && (
          <div>
            {unfinished.map(({ creation }) => (
              <Request key={creation.id} api={api} creation={creation} onRemoved={refresh} onOpen={onOpen} />
            ))}
          </div>
        )}
        {pendingAccounts}
        {unfinished?.length === 0 && !pendingAccounts && (
          <p className="text-ink-3">No connections waiting for setup.</p>
        )}
      </Section>
    </>
  );
}

interface RequestProps extends Pick<Props, 'api' | 'onOpen'> {
  creation: Creation;
  onRemoved: () => unknown;
}

function Request({ api, creation, onRemoved, onOpen }: RequestProps) {
  const { id, needs, state } = creation;
  const title = needs.service ?? 'New connection';
  return (
    <AccountRow
      name={title}
      icon={MessagesSquare}
      title={title}
      status={
        state === 'paused' ? (
          <Badge icon={CirclePause}>Setup paused</Badge>
        ) : (
          <Badge icon={CircleDashed}>Setup not finished</Badge>
        )
      }
      actions={
        <>
          <RemoveConnection api={api} target={{ kind: 'creation', id }} onRemoved={onRemoved} />
          {onOpen && (
            <Button look="line" onClick={() => onOpen(creation)}>
              Continue setup
            </Button>
          )}
        </>
      }
    >
      {needs.intent}
    </AccountRow>
  );
}
