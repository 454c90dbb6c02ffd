import { useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { ApplicationConnectionAccess } from '../access/application-connection-access.js';
import { ConnectionSetupCard } from '../guide/connection-setup-card.js';
import { useFocusOnRequest } from '../shared/use-focus-on-request.js';
import { GoogleAccountName } from './google-account-name.js';
import {
  accountName,
  descriptionOf,
  type GoogleConnection,
  headingOf,
  isRunning,
  proposedServices,
} from './google-account-state.js';
import { GoogleMaintenance } from './google-maintenance.js';
import { GoogleNotices } from './google-notices.js';
import { GooglePermissions } from './google-permissions.js';
import type { GoogleService } from './google-services.js';
import { useGoogleAccount } from './use-google-account.js';

interface Props {
  api: Bridge;
  connection: GoogleConnection;
  /** Of the integration that provides the connector. */
  pluginEnabled: boolean;
  /** Reads the list of connections again; waited for. */
  refresh: () => unknown;
  /** After the user has allowed application access. */
  onAllowed?: (() => unknown) | undefined;
  /** Signing in and access alone, as the guide to a new connection needs them. */
  compact?: boolean;
}

/** One account that lets assistants read the user's mail, calendar and files at Google. */
export function Account({ api, connection, pluginEnabled, refresh, onAllowed, compact = false }: Props) {
  useUiLocale();
  const region = useFocusOnRequest(connection.id);
  const account = useGoogleAccount({ api, connection, refresh });
  const { id, revision, enabled, auth, connectRequest } = connection;
  const wanted = connectRequest?.capabilities;
  const { status, busy } = account;
  const [chosen, choose] = useState<readonly GoogleService[]>();
  const services = chosen ?? proposedServices(wanted, status?.services);
  const signIn = status?.signIn;
  const isSignedIn = auth === 'authorized';
  const state = !enabled || !pluginEnabled ? 'Paused' : isSignedIn ? 'Signed in' : 'Sign-in required';

  return (
    <FocusKeeper
      id={region}
      aria-label={`Connection ${accountName(connection)}`}
      className={classes('grid gap-4 rounded-lg outline-0', !compact && 'border border-line bg-raised p-4')}
    >
      <header className="grid gap-1">
        <h2 className="text-lg font-semibold wrap-anywhere">{headingOf(connection)}</h2>
        <p className="text-pretty wrap-anywhere text-ink-2">{descriptionOf(connection)}</p>
        <p className="font-medium">
          {t('Google Workspace ·')} {state}
        </p>
      </header>
      <GoogleNotices pluginEnabled={pluginEnabled} signIn={signIn} isSignedIn={isSignedIn} />
      {!enabled && (
        <Button
          look="solid"
          size="md"
          className="justify-self-start"
          busy={busy}
          disabled={isRunning(signIn?.login)}
          onClick={() => account.configure({ enabled: true })}
        >
          {t('Enable')}
        </Button>
      )}
      <GooglePermissions {...{ connection, pluginEnabled, account, services }} onChoose={choose} />
      {isSignedIn ? (
        <div className="border-y border-line py-4">
          <ApplicationConnectionAccess
            api={api}
            id={id}
            revision={revision}
            preferredCapabilities={wanted}
            isNext={enabled && pluginEnabled}
            onAllowed={onAllowed}
          />
        </div>
      ) : (
        <p className="text-pretty text-ink-2">
          {t('After signing in, allow app access, then assign this account to the Agents that need it.')}
        </p>
      )}
      <GoogleMaintenance {...{ api, connection, pluginEnabled, account }} onRemoved={compact ? undefined : refresh} />
      {account.unread && <Notice tone="bad">{account.unread}</Notice>}
      {account.error && <Notice tone="bad">{account.error}</Notice>}
      {!compact && <ConnectionSetupCard api={api} connectionId={id} capabilities={services} />}
      {!compact && <GoogleAccountName label={connection.label} account={account} />}
      <Disclosure title={t('Connection details')}>
        <p className="text-xs wrap-anywhere text-ink-3 select-text">
          {t('ID:')} {id} {t('· Revision:')} {revision}
        </p>
        {signIn?.login && signIn.login.code !== 'none' && (
          <p className="text-xs text-ink-3">
            {t('Last sign-in:')} {signIn.login.code}
          </p>
        )}
      </Disclosure>
    </FocusKeeper>
  );
}
