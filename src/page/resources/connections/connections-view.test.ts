import { expect, test } from 'vitest';
import type { ScreenNavigation } from '../../shared/screen-navigation.js';
import { ConnectionsHost, integration } from './connections-host.fixture.js';
import { ConnectionsView } from './connections-view.js';

test('what another screen asks for opens each time it asks, and at no other time', () => {
  const view = new ConnectionsView(new ConnectionsHost().api);
  const follow = (navigation: Partial<ScreenNavigation>) => {
    view.follow({ workspace: '/one', ...navigation } as ScreenNavigation);
    return view.state.setup ?? view.state.account;
  };
  const first = { accountFocus: { connectionId: 'mail', nonce: 1 } };
  expect(follow(first)).toBe('mail');
  view.close();
  expect(follow(first)).toBeUndefined();
  expect(follow({ accountFocus: { connectionId: 'mail', nonce: 2 } })).toBe('mail');
  expect(follow({ creationFocus: { id: 'tracker', nonce: 3 } })).toBe('tracker');
  expect(follow({ accountFocus: { connectionId: 'mail', nonce: 4 } })).toBe('mail');
  view.openSetup('tracker');
  expect(follow({ workspace: '/two' })).toBe('mail');
});

test('a new account is open as soon as the list has it, and an unchanged list draws nothing', async () => {
  const host = new ConnectionsHost();
  host.integrations.push(integration('google-workspace'));
  host.answers['connections.create'] = ({ id, connectorId, label }) => host.add({ id, connectorId, label });
  const view = new ConnectionsView(host.api);
  const stop = view.start();
  await view.add('google-workspace');
  const [account] = host.accounts;
  expect(view.state).toMatchObject({ account: account?.id, saved: { accounts: [account] } });
  const { state } = view;
  await view.refresh();
  expect(view.state).toBe(state);
  stop();
});
