import {
  activeLoginStates,
  type ConnectionLoginSchema,
  type LoginStatusSchema,
} from '../../../contracts/connections/sign-in.js';
import { phrase } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { googleAccountUnselected } from './google-account-unselected.js';
import { type GoogleService, googleServices } from './google-services.js';

export type GoogleConnection = Data<'connections.list'>['connections'][number];

/** The label of an account to which the user has given no name. */
const GENERIC_LABEL = 'Google account';

export const accountName = ({ accountEmail, label }: GoogleConnection): string => accountEmail || label;

export function headingOf(connection: GoogleConnection): string {
  const isNew = connection.label === GENERIC_LABEL && googleAccountUnselected(connection);
  return isNew ? 'Set up Google account' : accountName(connection);
}

export function descriptionOf(connection: GoogleConnection): string {
  const { accountEmail } = connection;
  if (accountEmail) return `Reconnect ${accountEmail}. Choose this account in Google sign-in when renewing access.`;
  return googleAccountUnselected(connection)
    ? 'No Google account selected. Choose the Google account in the browser when you sign in. This entry is an unfinished setup, not a connected account.'
    : 'This connection has a previous sign-in, but its email is unavailable. Check the account shown in Google when signing in again.';
}

/** Beside the title of its card: what the user calls the account, or why it has no address. Nothing when that says it all. */
export function cardNote({ label, email, signedIn }: { label: string; email?: string | undefined; signedIn: boolean }) {
  if (email) return label === GENERIC_LABEL || label === email ? undefined : label;
  return signedIn ? phrase('Google account email unavailable') : phrase('No Google account selected');
}

/** What all assistants may use of an account now. A paused one gives nothing, whatever was allowed before. */
export function accessOf(paused: boolean, access: Data<'connections.access.status'> | undefined) {
  const services = (!paused && access?.active && access.grant?.capabilities) || [];
  if (paused) return { word: phrase('Paused'), services };
  if (!access) return { word: phrase('Status unavailable'), services };
  return { word: access.active ? phrase('Allowed') : phrase('Access needed'), services };
}

const loginLabels: Readonly<Record<ConnectionLoginSchema['state'], string>> = {
  starting: 'Opening sign-in…',
  'waiting-user': 'Finish signing in in your browser.',
  exchanging: 'Verifying your sign-in…',
  committing: 'Saving your connection…',
  succeeded: 'Sign-in saved. Check services to verify access.',
  'recovery-required': 'Sign-in cleanup could not finish. Restart the application to recover before signing in again.',
  failed: 'Sign-in was not completed. Try again.',
  cancelled: 'Sign-in cancelled.',
  paused: 'Sign-in was interrupted. Start again to continue.',
};

/** How the latest sign-in goes, or went. Of one that has succeeded and ended since, there is nothing to say. */
export const loginNote = (login: ConnectionLoginSchema, isSignedIn: boolean): string | undefined =>
  login.state === 'succeeded' && !isSignedIn ? undefined : loginLabels[login.state];

/** A new sign-in holds nothing but what it asks for, so what an agent wants is proposed with what the account has. */
export const proposedServices = (
  wanted: readonly string[] | undefined,
  known: readonly { capabilityId: string; missingScopes: readonly string[] }[] = [],
): readonly GoogleService[] =>
  googleServices.filter(
    (service) =>
      !wanted ||
      wanted.includes(service) ||
      known.some(({ capabilityId, missingScopes }) => capabilityId === service && missingScopes.length === 0),
  );

export const isRunning = (login?: ConnectionLoginSchema | null): boolean =>
  !!login && activeLoginStates.includes(login.state);

/** Whether a sign-in can begin at all, whatever goes on at the moment. */
export const canSignIn = (
  status: LoginStatusSchema | undefined,
  { enabled }: Pick<GoogleConnection, 'enabled'>,
  pluginEnabled: boolean,
): boolean =>
  !!status &&
  status.clientConfigured &&
  status.secureStorageAvailable &&
  status.login?.state !== 'recovery-required' &&
  enabled &&
  pluginEnabled;
