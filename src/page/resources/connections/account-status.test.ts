import { expect, test } from 'vitest';
import type { Account } from '../../shared/read-accounts.js';
import type { CreationView } from '../journey/creation-requests.js';
import { type AccountStatus, googleTitle, placesOf, statusOf } from './account-status.js';
import { accessOf, ConnectionsHost, integration } from './connections-host.fixture.js';
import type { SavedAccounts } from './saved-accounts.js';

const account = (about: Partial<Account> = {}) => new ConnectionsHost().add({ connectorId: 'tracker', ...about });

const savedWith = (accounts: Account[], isAllowed = true): SavedAccounts => ({
  accounts,
  integrations: [integration('tracker', ['tracker'], 'created'), integration('sql-databases', ['sql-sqlite'])],
  access: Object.fromEntries(accounts.map((each) => [each.id, accessOf(each, isAllowed)])),
});

const signedOut = { auth: 'needs-login' } as const;
test.each<[AccountStatus, Partial<Account>, Partial<SavedAccounts>?]>([
  ['available', {}],
  ['paused', { ...signedOut, enabled: false }],
  ['paused', {}, { integrations: [] }],
  ['paused', {}, { integrations: [{ ...integration('tracker'), enabled: false }] }],
  ['signed-out', signedOut, { access: {} }],
  ['untested', { ...signedOut, connectorId: 'sql-sqlite' }],
  ['unknown', {}, { access: {} }],
])('an account is %s when it is %j, with %j', (status, about, others) => {
  const one = account(about);
  expect(statusOf({ ...savedWith([one]), ...others }, one)).toBe(status);
});

const setup = (
  connectionId: string,
  phase: CreationView['phase'],
  state: CreationView['creation']['state'] = 'active',
) => ({ phase, creation: { connectionId, state } }) as CreationView;

test('an unfinished setup stands for its account, and nothing else hides one', () => {
  const one = account();
  const placeIn = (saved: SavedAccounts, ...setups: CreationView[]) => {
    const places = Object.entries(placesOf(saved, setups)).filter(([, accounts]) => accounts.length > 0);
    return places.map(([place]) => place).join();
  };
  const { id } = one;
  expect(placeIn(savedWith([one]))).toBe('custom');
  expect(placeIn(savedWith([one], false))).toBe('pending');
  expect(placeIn(savedWith([one]), setup(id, 'connect'))).toBe('');
  expect(placeIn(savedWith([one]), setup(id, 'paused', 'paused'))).toBe('');
  expect(placeIn(savedWith([one]), setup(id, 'complete'), setup(id, 'cancelled', 'cancelled'))).toBe('custom');
  expect(placeIn(savedWith([account({ connectorId: 'sql-sqlite' })]), setup(id, 'connect'))).toBe('database');
});

test('Google accounts that were never signed in are told apart by their number', () => {
  const host = new ConnectionsHost();
  const google = { connectorId: 'google-workspace', label: 'Google account' };
  const fresh = { ...google, ...signedOut, authorizationGeneration: 0 };
  const all = [{ ...google, accountEmail: 'me@example.com' }, fresh, { ...fresh, label: 'Work' }, fresh, google];
  for (const each of all) host.add(each);
  expect(host.accounts.map((each) => googleTitle(each, host.accounts))).toEqual([
    'me@example.com',
    'Google setup 1',
    'Work',
    'Google setup 3',
    'Google account',
  ]);
});
