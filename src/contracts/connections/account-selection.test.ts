/*
 * Runs effectiveConnectionSelection over two mail accounts, one database account and two of vopra,
 * changing only what the user has chosen.
 */
import { expect, test } from 'vitest';
import { effectiveConnectionSelection } from './account-selection.js';

const accounts = ['mail-1', 'mail-2', 'database-1', 'vopra-1', 'vopra-2'].map((id) => ({
  id,
  connectorId: id.slice(0, id.indexOf('-')),
}));
/**
 * gone-1 is bound but has no account, so it must stay out of every expected list.
 */
const bindings = [...accounts, { id: 'gone-1' }].map(({ id }) => ({ connectionId: id, capabilities: ['read'] }));

test.each([
  ['nobody has chosen', [], ['database-1', 'vopra-1', 'vopra-2']],
  ['one of two is chosen', ['mail-2'], ['mail-2', 'database-1', 'vopra-1', 'vopra-2']],
  ['the shared service is chosen', ['vopra-2'], ['vopra-2', 'database-1', 'vopra-1']],
])('a task gets the only account of a service, and no guess, when %s', (_, chosen, selected) => {
  expect(effectiveConnectionSelection(accounts, bindings, chosen)).toEqual(selected);
});
