import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { FakeAccounts } from '../../shared/accounts.fixture.js';
import { ask } from '../../shared/chat-target.js';
import { ChatHost } from '../chat-host.fixture.js';
import { ChatScreen } from '../chat-screen.fixture.js';

test('a conversation asks for an account only where there are several, and takes no other when that is lost', async () => {
  const host = new ChatHost();
  const accounts = new FakeAccounts(host);
  const ids = [accounts.add('mail', 'Network team'), accounts.add('mail', 'Private'), accounts.add('sql', 'Inventory')];
  accounts.assign(ask.id, ids);
  const chat = new ChatScreen(await openPage({ host }));
  const { page } = chat;
  const block = page.getByRole('region', { name: 'Task accounts' });
  await block.getByRole('button', { name: 'Choose accounts · Inventory' }).waitFor();
  await photograph(page, host, 'accounts-undecided');

  await chat.input.focus();
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Space');
  const summary = block.getByRole('button', { name: 'Available connections · Network team, Inventory' });
  await summary.waitFor();
  expect(await summary.evaluate((button) => button === document.activeElement)).toBe(true);
  expect(await block.getByRole('checkbox').count()).toBe(0);
  await photograph(page, host, 'accounts-decided');
  await chat.send('Which switches?');
  const started = host.requests.find(({ operation }) => operation === 'execution.start');
  expect(started?.input).toMatchObject({ connectionIds: [ids[0]] });
  host.end('completed');

  accounts.allowed.delete(ids[0] ?? '');
  await page.getByRole('tab', { name: 'Agents' }).click();
  await page.getByRole('tab', { name: 'Chat' }).click();
  await block.getByText('another account will not be used automatically').waitFor();
  expect(await block.getByRole('checkbox', { checked: true }).count()).toBe(1);
  await photograph(page, host, 'accounts-lost');
});

test('an account that the agent has asked for is offered above the composer until it is ready or declined', async () => {
  const host = new ChatHost();
  const accounts = new FakeAccounts(host);
  const [mail, sql] = [accounts.add('mail', 'Work mail'), accounts.add('sql', 'Inventory')];
  for (const account of accounts.all) account.connectRequest = { agentId: ask.id, capabilities: ['read'] };
  accounts.allowed.delete(mail);
  accounts.allowed.delete(sql);
  host.answers['connections.connect.cancel'] = ({ id }) => {
    const account = accounts.all.find((each) => each.id === id);
    return Object.assign(account as never, { connectRequest: null });
  };
  const { page } = new ChatScreen(await openPage({ host }));
  const request = (label: string) => page.getByRole('group', { name: `Connect ${label}` });
  await request('Work mail').waitFor();
  await photograph(page, host, 'accounts-wanted');
  await request('Inventory').getByRole('button', { name: 'Not now' }).click();
  await request('Inventory').waitFor({ state: 'detached' });
  await request('Work mail').getByRole('button', { name: 'Open' }).click();
  await page.getByRole('tab', { name: 'Resources', selected: true }).waitFor();
  accounts.allowed.add(mail);
  await page.getByRole('tab', { name: 'Chat' }).click();
  await request('Work mail').waitFor({ state: 'detached' });
});

test('a model that hears nothing of accounts is said beside them', async () => {
  const host = new ChatHost();
  const accounts = new FakeAccounts(host);
  accounts.assign(ask.id, [accounts.add('mail', 'Work mail')]);
  host.provider = {
    ...host.provider,
    tiers: host.provider.tiers.map((tier) => ({ ...tier, withholdsAccounts: true })),
  };
  const { page } = new ChatScreen(await openPage({ host }));
  await page.getByText('only to a model behind HTTPS').waitFor();
  await photograph(page, host, 'accounts-withheld');
});

test('a direction mark in the name of an account turns nothing around it', async () => {
  const host = new ChatHost();
  const accounts = new FakeAccounts(host);
  accounts.assign(ask.id, [accounts.add('mail', 'Invoices \u202eknab'), accounts.add('sql', 'Inventory')]);
  const { page } = new ChatScreen(await openPage({ host }));
  const summary = page.getByRole('button', { name: 'Available connections · Invoices' });
  const [name = 0, next] = await summary.evaluate(placesOf, ['knab', 'Inventory']);
  expect(next).toBeGreaterThan(name);
  await summary.click();
  const row = page.getByRole('listitem').filter({ hasText: 'Invoices' });
  const [label = 0, state] = await row.evaluate(placesOf, ['knab', ' · ']);
  expect(state).toBeGreaterThan(label);
});

/** Where each of these texts begins on the screen. */
function placesOf(element: Element, texts: string[]): number[] {
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const places = new Map<string, number>();
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    for (const text of texts) {
      const start = node.textContent?.indexOf(text) ?? -1;
      if (start < 0) continue;
      const range = document.createRange();
      range.setStart(node, start);
      range.setEnd(node, start + text.length);
      places.set(text, range.getBoundingClientRect().x);
    }
  }
  return texts.map((text) => places.get(text) ?? Number.NaN);
}
