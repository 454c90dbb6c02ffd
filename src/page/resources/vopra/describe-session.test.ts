/*
 * Pins which case of describeSession wins and the exact words it gives. Each row sets an error and
 * a status against the label, detail and exists flag expected for them.
 */
import { expect, test } from 'vitest';
import { describeSession, type SessionEntry, type SessionView } from './describe-session.js';

const who = { account: 'ada', rootUrl: 'http://vopra.example', expiry: '14 May', rootReachable: true };
const signedIn = { state: 'signed-in', ...who } as const;
/**
 * Differs from signedIn only in the root. With the state overridden to expired, its row shows that
 * expiry is told before an unreachable root.
 */
const unreachable = { ...signedIn, rootReachable: false };

test.each<[string, SessionView['data'], SessionEntry['label'], SessionEntry['detail'], boolean]>([
  ['', undefined, 'VOPRA', 'Checking the VOPRA session…', false],
  ['Not now.', signedIn, 'VOPRA unavailable', 'Not now.', false],
  ['', { state: 'signed-out' }, 'Sign in to VOPRA', 'You are not signed in to a VOPRA root service.', false],
  [
    '',
    { ...unreachable, state: 'expired' },
    'VOPRA session expired',
    'The session for ada on http://vopra.example expired on 14 May. Sign in again.',
    true,
  ],
  [
    '',
    unreachable,
    'VOPRA root unreachable',
    'Signed in as ada, but http://vopra.example cannot be reached. Check that olvane is running.',
    true,
  ],
  [
    '',
    { ...unreachable, rootDetail: 'timeout' },
    'VOPRA root unreachable',
    'Signed in as ada, but http://vopra.example cannot be reached (timeout). Check that olvane is running.',
    true,
  ],
  ['', signedIn, 'VOPRA · ada', 'Signed in as ada on http://vopra.example. Session expires 14 May.', true],
])('with the error "%s" and %j, the entry says "%s"', (error, data, label, detail, exists) => {
  // In the second row the error wins over a signed-in status, so exists is false there. The tone
  // is not compared.
  expect(describeSession({ data, error })).toMatchObject({ label, detail, exists });
});
