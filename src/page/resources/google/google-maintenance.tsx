import { useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { t } from '../../shared/language/translate.js';
import { RemoveConnection } from '../connections/remove-connection.js';
import { ConnectionStatus } from './connection-status.js';
import { type GoogleConnection, isRunning } from './google-account-state.js';
import { serviceNames } from './google-services.js';
import type { GoogleAccount } from './use-google-account.js';

interface Props {
  api: Bridge;
  connection: GoogleConnection;
  pluginEnabled: boolean;
  account: GoogleAccount;
  /** Given where the account can be deleted too. */
  onRemoved?: (() => unknown) | undefined;
}

/** Checks the services, and takes the account out of use: for a while, until the next sign-in or for good. */
export function GoogleMaintenance({ api, connection, pluginEnabled, account, onRemoved }: Props) {
  const [isLeaving, setLeaving] = useState(false);
  const { id, label, enabled, auth } = connection;
  const { status, busy } = account;
  const running = isRunning(status?.signIn.login);
  const isSignedIn = auth === 'authorized';
  return (
    <Disclosure title={t('Service status & maintenance')}>
      <div className="grid gap-3 pt-1">
        {status && <ConnectionStatus capabilities={status.services} names={serviceNames} />}
        <div className="flex flex-wrap gap-2">
          <Button
            look="line"
            busy={busy}
            disabled={running || !pluginEnabled || !enabled || !isSignedIn}
            onClick={account.check}
          >
            {busy ? 'Working…' : 'Check services'}
          </Button>
          <Button look="line" busy={busy} disabled={running} onClick={() => account.configure({ enabled: !enabled })}>
            {enabled ? 'Pause' : 'Resume connection'}
          </Button>
          <Button look="line" busy={busy ?? !isSignedIn} disabled={running} onClick={() => setLeaving(true)}>
            {t('Disconnect')}
          </Button>
          {onRemoved && (
            <RemoveConnection
              api={api}
              target={{ kind: 'connection', id }}
              disabled={busy !== undefined || running}
              onRemoved={onRemoved}
            />
          )}
        </div>
        <p className="text-xs text-pretty text-ink-3">
          {t('Pause temporarily stops access. Disconnect removes this app’s saved sign-in.')}
        </p>
      </div>
      {isLeaving && (
        <Confirm
          title={t('Disconnect this account?')}
          act={t('Disconnect this account')}
          acting={t('Working…')}
          cancel={t('Keep connected')}
          onConfirm={account.disconnect}
          onClose={() => setLeaving(false)}
        >
          {t(
            'Disconnect {label} from this application? Tasks using it will need a new sign-in. This removes local credentials; it does not revoke permissions in your Google account.',
            { label },
          )}
        </Confirm>
      )}
    </Disclosure>
  );
}
