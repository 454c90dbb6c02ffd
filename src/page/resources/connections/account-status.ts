import { isDatabaseConnector } from '../../../contracts/connections/database.js';
import { phrase } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { googleAccountUnselected } from '../google/google-account-unselected.js';
import type { CreationView } from '../journey/creation-requests.js';
import type { Integration, SavedAccounts } from './saved-accounts.js';

/** Whether the integration behind a connector is in use. What no integration provides is not. */
export const isSwitchedOn = (integrations: readonly Integration[], connectorId: string): boolean =>
  integrations.some(({ enabled, connectors }) => enabled && connectors.includes(connectorId));

export const statusLabels = {
  paused: phrase('Paused'),
  'signed-out': phrase('Sign-in required'),
  untested: phrase('Connection test needed'),
  unknown: phrase('Status unavailable'),
  available: phrase('Available'),
  'not-allowed': phrase('Access needed'),
};
export type AccountStatus = keyof typeof statusLabels;

/** How an account stands, whatever setup is still under way for it. */
export function statusOf({ integrations, access }: SavedAccounts, account: Account): AccountStatus {
  if (!account.enabled || !isSwitchedOn(integrations, account.connectorId)) return 'paused';
  if (account.auth !== 'authorized') return isDatabaseConnector(account.connectorId) ? 'untested' : 'signed-out';
  const state = access[account.id];
  if (!state) return 'unknown';
  return state.active ? 'available' : 'not-allowed';
}

/** The accounts by the place that shows them. */
export interface AccountPlaces {
  mail: readonly Account[];
  database: readonly Account[];
  google: readonly Account[];
  vopra: readonly Account[];
  /** Of connectors of the user's own. Those with an unfinished setup are nowhere: the setup stands for them. */
  custom: readonly Account[];
  pending: readonly Account[];
}

export function placesOf(saved: SavedAccounts, setups: readonly CreationView[]): AccountPlaces {
  const places = { mail: [], database: [], google: [], vopra: [], custom: [], pending: [] } as {
    [Place in keyof AccountPlaces]: Account[];
  };
  for (const account of saved.accounts) {
    const place = placeOf(account.connectorId);
    if (place) places[place].push(account);
    else if (!hasUnfinishedSetup(setups, account.id)) {
      places[statusOf(saved, account) === 'available' ? 'custom' : 'pending'].push(account);
    }
  }
  return places;
}

function placeOf(connectorId: string) {
  if (connectorId === 'standard-mail') return 'mail';
  if (connectorId === 'google-workspace') return 'google';
  if (connectorId === 'vopra') return 'vopra';
  return isDatabaseConnector(connectorId) ? 'database' : undefined;
}

const hasUnfinishedSetup = (setups: readonly CreationView[], id: string): boolean =>
  setups.some(
    ({ creation, phase }) => creation.connectionId === id && phase !== 'complete' && creation.state !== 'cancelled',
  );

/** Accounts that were never signed in have nothing to tell them apart but their place in the list. */
export function googleTitle(account: Account, all: readonly Account[]): string {
  if (account.accountEmail) return account.accountEmail;
  if (account.label !== 'Google account' || !googleAccountUnselected(account)) return account.label;
  return `Google setup ${all.filter(({ accountEmail }) => !accountEmail).indexOf(account) + 1}`;
}
