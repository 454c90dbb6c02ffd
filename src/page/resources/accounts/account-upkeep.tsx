import { useState } from 'react';
import { ask } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { intoView } from '../../shared/kit/into-view.js';
import { t } from '../../shared/language/translate.js';
import { ApplicationConnectionAccess } from '../access/application-connection-access.js';
import { RemoveConnection } from '../connections/remove-connection.js';
import type { Account, NextStep, SavedAccount } from './use-account.js';

interface AccessProps {
  account: Account;
  saved: SavedAccount;
  /** What agents mostly need of such an account. */
  capability: string;
  next: NextStep | undefined;
}

export const AccountAccess = ({ account, saved, capability, next }: AccessProps) => (
  <div className="border-t border-line pt-4">
    <ApplicationConnectionAccess
      api={account.api}
      id={saved.id}
      revision={saved.revision}
      preferredCapabilities={[capability]}
      isNext={next === 'allow'}
      onAllowed={account.accessChanged}
      onDisallowed={account.accessChanged}
    />
  </div>
);

interface UpkeepProps {
  account: Account;
  saved: SavedAccount;
  /** Stands for a failure without words. */
  lost: string;
  /** Nothing is removed while something else is being done. */
  removesAlone?: boolean;
  /** After the account was paused, enabled or disconnected. Gives what there is to say. */
  onChanged?: (change: 'switching' | 'disconnecting') => string | undefined;
}

/** Pauses, disconnects or removes an account. */
export function AccountUpkeep({ account, saved, lost, removesAlone = false, onChanged }: UpkeepProps) {
  const [removing, setRemoving] = useState(false);
  const { api, busy, perform, refresh } = account;
  const seen = { id: saved.id, expectedRevision: saved.revision };
  const change = (action: 'switching' | 'disconnecting') =>
    perform(
      action,
      async () => {
        if (action === 'disconnecting') await ask(api, 'connections.disconnect', seen);
        else await ask(api, 'connections.configure', { ...seen, enabled: !saved.enabled });
        return onChanged?.(action);
      },
      lost,
    );
  return (
    <Disclosure title={t('Service status & maintenance')}>
      <div className="grid justify-items-start gap-3">
        <div className="flex flex-wrap gap-2">
          <Button look="line" size="md" busy={busy} onClick={() => change('switching')}>
            {saved.enabled ? t('Pause connection') : t('Enable connection')}
          </Button>
          <Button look="line" size="md" busy={busy} onClick={() => change('disconnecting')}>
            {t('Disconnect')}
          </Button>
          <Button look="risky" size="md" busy={removesAlone && busy} onClick={() => setRemoving(true)}>
            {t('Remove connection')}
          </Button>
        </div>
        {removing && (
          <div ref={intoView}>
            <RemoveConnection
              api={api}
              target={{ kind: 'connection', id: saved.id }}
              onRemoved={refresh}
              disabled={removesAlone && busy !== undefined}
            />
          </div>
        )}
      </div>
    </Disclosure>
  );
}
