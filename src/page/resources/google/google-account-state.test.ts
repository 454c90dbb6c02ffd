import { expect, test } from 'vitest';
import {
  accessOf,
  canSignIn,
  cardNote,
  descriptionOf,
  type GoogleConnection,
  headingOf,
  loginNote,
  proposedServices,
} from './google-account-state.js';

const email = 'ana@north.example';

test.each([
  [{}, 'Set up Google account', 'No Google account selected.'],
  [{ label: 'Work' }, 'Work', 'No Google account selected.'],
  [{ authorizationGeneration: 1 }, 'Google account', 'This connection has a previous sign-in'],
  [{ auth: 'authorized' }, 'Google account', 'This connection has a previous sign-in'],
  [{ accountEmail: email, label: 'Work' }, email, `Reconnect ${email}.`],
] as const)('an account with %j is headed "%s"', (about, heading, description) => {
  const unused = { label: 'Google account', auth: 'needs-login', authorizationGeneration: 0 };
  const connection = { ...unused, ...about } as GoogleConnection;
  expect(headingOf(connection)).toBe(heading);
  expect(descriptionOf(connection)).toContain(description);
});

test.each([
  [{ label: 'Work', email, signedIn: true }, 'Work'],
  [{ label: 'Google account', email, signedIn: true }, undefined],
  [{ label: email, email, signedIn: true }, undefined],
  [{ label: 'Work', signedIn: true }, 'Google account email unavailable'],
  [{ label: 'Work', signedIn: false }, 'No Google account selected'],
])('the card of %j adds "%s"', (account, note) => {
  expect(cardNote(account)).toBe(note);
});

test('a sign-in that has ended since is not called saved', () => {
  const noteOf = (state: string, isSignedIn: boolean) =>
    loginNote({ state } as Parameters<typeof loginNote>[0], isSignedIn);
  expect(noteOf('succeeded', true)).toContain('Sign-in saved');
  expect(noteOf('succeeded', false)).toBeUndefined();
  expect(noteOf('failed', false)).toContain('Try again');
});

test('a paused account gives nothing, whatever was allowed', () => {
  const access = { active: true, grant: { capabilities: ['gmail.read'] } } as Parameters<typeof accessOf>[1];
  expect(accessOf(false, access)).toEqual({ word: 'Allowed', services: ['gmail.read'] });
  expect(accessOf(true, access)).toEqual({ word: 'Paused', services: [] });
  expect(accessOf(false, undefined)).toEqual({ word: 'Status unavailable', services: [] });
});

test('what an agent asks for is proposed with what the account has', () => {
  const known = [
    { capabilityId: 'gmail.read', missingScopes: [] },
    { capabilityId: 'calendar.read', missingScopes: ['calendar'] },
  ];
  expect(proposedServices(['drive.read'], known)).toEqual(['gmail.read', 'drive.read']);
  expect(proposedServices(undefined, known)).toHaveLength(3);
});

const ready = { login: null, clientConfigured: true, secureStorageAvailable: true };
const login = { state: 'recovery-required' } as NonNullable<Parameters<typeof canSignIn>[0]>['login'];

test.each([
  ['when all is there', ready, true, true, true],
  ['while the status is unknown', undefined, true, true, false],
  ['without a client', { ...ready, clientConfigured: false }, true, true, false],
  ['without a safe place', { ...ready, secureStorageAvailable: false }, true, true, false],
  ['before a restart has cleaned up', { ...ready, login }, true, true, false],
  ['for a paused account', ready, false, true, false],
  ['for a paused integration', ready, true, false, false],
])('signing in %s', (_, status, enabled, pluginEnabled, expected) => {
  expect(canSignIn(status, { enabled }, pluginEnabled)).toBe(expected);
});
