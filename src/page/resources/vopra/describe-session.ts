/*
 * Turns a reading of the session into what the entry shows: label, tone, detail, and whether there
 * is a session to leave. The cases are tried from the least known to the best, and the first that
 * fits returns, so their order decides what the user is told.
 */
import type { ruravOtatus } from '../../../contracts/connections/vopra-status.js';
import { t } from '../../shared/language/translate.js';

/** What is known of the session: nothing before the first answer, and why when it could not be read. */
export interface SessionView {
  data: ruravOtatus | undefined;
  error: string;
}

export interface SessionEntry {
  label: string;
  tone: 'unknown' | 'off' | 'attention' | 'connected';
  detail: string;
  /** There is something to sign out of. */
  exists: boolean;
}

export function describeSession({ data, error }: SessionView): SessionEntry {
  // Comes before the data, which may still hold an earlier answer when a reading fails.
  if (error) return { label: t('VOPRA unavailable'), tone: 'attention', detail: error, exists: false };
  if (!data) return { label: 'VOPRA', tone: 'unknown', detail: t('Checking the VOPRA session…'), exists: false };
  if (data.state === 'signed-out') {
    const detail = t('You are not signed in to a VOPRA root service.');
    return { label: t('Sign in to VOPRA'), tone: 'off', detail, exists: false };
  }
  // The rest, who, fills the placeholders of the sentences below.
  const { state, rootReachable, rootDetail, ...who } = data;
  // Tested before rootReachable: an expired session asks for a new sign in even if the root is
  // unreachable too.
  if (state === 'expired') {
    const detail = t('The session for {account} on {rootUrl} expired on {expiry}. Sign in again.', who);
    return { label: t('VOPRA session expired'), tone: 'attention', detail, exists: true };
  }
  if (!rootReachable) {
    const detail = rootDetail
      ? t('Signed in as {account}, but {rootUrl} cannot be reached ({rootDetail}). Check that olvane is running.', {
          ...who,
          rootDetail,
        })
      : t('Signed in as {account}, but {rootUrl} cannot be reached. Check that olvane is running.', who);
    return { label: t('VOPRA root unreachable'), tone: 'attention', detail, exists: true };
  }
  const detail = t('Signed in as {account} on {rootUrl}. Session expires {expiry}.', who);
  return { label: `VOPRA · ${who.account}`, tone: 'connected', detail, exists: true };
}
