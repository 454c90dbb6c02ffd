import type { LoginStatusSchema } from '../../../contracts/connections/sign-in.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { isRunning, loginNote } from './google-account-state.js';

interface Props {
  pluginEnabled: boolean;
  /** Nothing while it is not known. */
  signIn: LoginStatusSchema | undefined;
  isSignedIn: boolean;
}

/** What stands in the way of a sign-in, and how the latest one went. */
export const GoogleNotices = ({ pluginEnabled, signIn, isSignedIn }: Props) => {
  const login = signIn?.login;
  const note = login && loginNote(login, isSignedIn);
  return (
    <>
      {!pluginEnabled && (
        <Notice tone="warn">
          {t('This integration is paused. Enable it in Advanced settings on the Connections page.')}
        </Notice>
      )}
      {signIn?.clientConfigured === false && (
        <Notice tone="warn">
          {t(
            'Google sign-in is not configured in this build. Your connection is saved; contact the application administrator to enable sign-in.',
          )}
        </Notice>
      )}
      {signIn?.secureStorageAvailable === false && (
        <Notice tone="bad">
          {t('Secure credential storage is unavailable on this computer. Sign-in cannot save credentials.')}
        </Notice>
      )}
      {note && <Notice tone={toneOf(login)}>{note}</Notice>}
    </>
  );
};

const toneOf = (login: NonNullable<LoginStatusSchema['login']>) =>
  isRunning(login) ? 'info' : login.state === 'succeeded' ? 'ok' : 'warn';
