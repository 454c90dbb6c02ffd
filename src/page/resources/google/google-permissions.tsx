import { Button } from '../../shared/kit/button.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { t } from '../../shared/language/translate.js';
import { canSignIn, type GoogleConnection, isRunning } from './google-account-state.js';
import { type GoogleService, googleServices, serviceNames } from './google-services.js';
import type { GoogleAccount } from './use-google-account.js';

interface Props {
  connection: GoogleConnection;
  pluginEnabled: boolean;
  account: GoogleAccount;
  services: readonly GoogleService[];
  onChoose: (services: readonly GoogleService[]) => void;
}

/** Chooses what a sign-in asks for, begins it and ends it. */
export function GooglePermissions({ connection, pluginEnabled, account, services, onChoose }: Props) {
  const { status, busy } = account;
  const login = status?.signIn.login;
  const running = isRunning(login);
  const isSignedIn = connection.auth === 'authorized';
  const choose = (service: GoogleService, isWanted: boolean) =>
    onChoose(googleServices.filter((each) => (each === service ? isWanted : services.includes(each))));

  return (
    <Disclosure
      open={!isSignedIn || running}
      title={isSignedIn ? 'Change Google permissions' : '1. Connect your Google account'}
    >
      <FocusKeeper className="grid justify-items-start gap-3 rounded-md pt-1 outline-0">
        <p className="text-pretty text-ink-2">
          {t(
            'Choose the services you want your assistants to use. Google will ask you to sign in and approve read-only access.',
          )}
        </p>
        <fieldset aria-label={t('Services to authorize (read only)')} className="flex flex-wrap gap-x-6 gap-y-1">
          {googleServices.map((service) => (
            <Checkbox
              key={service}
              checked={services.includes(service)}
              disabled={busy !== undefined || running}
              onChange={(isWanted) => choose(service, isWanted)}
            >
              {serviceNames[service]}
            </Checkbox>
          ))}
        </fieldset>
        {running && login ? (
          // Away from the button that began it: a double click would begin the sign-in and end it.
          <Button
            key="cancel"
            look="line"
            size="md"
            className="justify-self-end"
            busy={busy}
            onClick={() => account.cancelSignIn(login.id)}
          >
            {t('Cancel sign-in')}
          </Button>
        ) : (
          <Button
            key="begin"
            look={isSignedIn ? 'line' : 'solid'}
            size="md"
            busy={busy ?? (!canSignIn(status?.signIn, connection, pluginEnabled) || services.length === 0)}
            onClick={() => account.signIn(services)}
          >
            {isSignedIn ? 'Sign in again' : 'Sign in with Google'}
          </Button>
        )}
      </FocusKeeper>
    </Disclosure>
  );
}
