/*
 * Drives the shortcut in a real page against a fake host: drafts kept by agent, a refused message,
 * and the Tab key. Each test opens its own page and host, and the host's recorded requests show
 * what was really sent.
 */
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { fakeAgent, refusal } from '../../shared/bridge.fixture.js';
import { ChatHost } from '../chat-host.fixture.js';

const roses = fakeAgent({ id: 'roses', name: 'Roses', favorite: true, defaultTask: 'Water them.' });

async function open() {
  const host = new ChatHost();
  host.agents.push(roses);
  const page = await openPage({ host });
  const bar = page.getByRole('region', { name: 'Favorite Agents' });
  const trigger = bar.getByRole('button', { name: 'Favorite Agents' });
  const field = bar.getByRole('textbox', { name: 'Quick message' });
  const choose = async (name: string) => {
    await bar.getByRole('combobox', { name: 'Favorite Agent' }).click();
    await page.getByRole('option', { name }).click();
  };
  // The agent's status appears in the bar only once the directory has been read and an agent is
  // selected.
  await trigger.getByText('Ready').waitFor();
  return { host, page, bar, trigger, field, choose };
}

test('a quick message is sent, and the drafts of all conversations stay', async () => {
  const { host, page, bar, trigger, field, choose } = await open();
  const composer = page.getByRole('textbox', { name: 'Message Ask Ulmira' });
  await composer.fill('Later.');
  await trigger.click();
  await field.fill('To the network');
  await choose('Roses');
  // The field now belongs to Roses; the text for the first agent is kept aside and comes back at
  // the end of the test.
  expect(await field.inputValue()).toBe('');
  await field.fill('How are you?');
  await field.press('Enter');
  await bar.getByText('How are you?').waitFor();
  expect(await field.inputValue()).toBe('');
  host.say({ type: 'text', delta: 'Thirsty.' });
  await bar.getByText('Thirsty.').waitFor();
  await photograph(page, host, 'favorites');
  await field.fill('Wait');
  // Nothing is sent while the agent is busy, so the text has to stay in the field.
  await field.press('Enter'); // while the agent works
  host.save('roses', 's1', [
    { id: 'u', role: 'user', text: 'How are you?' },
    { id: 'a', text: 'Thirsty.', kind: 'reply' },
  ]);
  host.end('completed');
  await trigger.getByText('Completed').waitFor();
  await bar.getByRole('button', { name: 'Run' }).click();
  await bar.getByText('Water them.').waitFor();

  // The list must match in length too: a start for "Wait" would be a third entry and fail the
  // test.
  const started = host.requests.flatMap(({ operation, input }) => (operation === 'execution.start' ? [input] : []));
  expect(started).toMatchObject([
    { target: { id: 'roses' }, intent: 'conversation', prompt: 'How are you?' },
    { target: { id: 'roses' }, intent: 'activation' },
  ]);
  // Running the saved task leaves the quick draft alone, and neither way of sending touches the
  // composer.
  expect([await field.inputValue(), await composer.inputValue()]).toEqual(['Wait', 'Later.']);
  await choose('Network Query');
  expect(await field.inputValue()).toBe('To the network');
});

test('a quick message that the host refuses is in its field again', async () => {
  const { host, bar, trigger, field, choose } = await open();
  await trigger.click();
  await choose('Roses');
  host.answers['execution.start'] = () => refusal('MODEL_UNAVAILABLE', 'execution.start');
  await field.fill('How are you?');
  await field.press('Enter');
  await bar.getByRole('alert').waitFor();
  // Polled, because the text returns only after the attempt to send has settled, which can be
  // later than the alert.
  await expect.poll(() => field.inputValue()).toBe('How are you?');
});

test('the Tab key leads to the field from nowhere and back, and takes nobody away who tabs through the page', async () => {
  const { page, field } = await open();
  const isFocused = () => field.evaluate((element) => element === document.activeElement);
  const nowhere = page.getByRole('heading', { name: 'What would you like to do?' });
  await nowhere.click();
  await page.keyboard.press('Tab');
  expect(await isFocused()).toBe(true);
  // The first press leads back and the second goes on through the page; by then the panel is
  // closed and its field gone.
  for (const _ of ['back', 'on']) await page.keyboard.press('Tab');
  expect(await field.count()).toBe(0);

  await nowhere.click();
  await page.keyboard.down('Tab');
  await page.keyboard.down('Tab'); // held: one jump, not there and back
  await page.keyboard.up('Tab');
  expect(await isFocused()).toBe(true);
  await page.keyboard.press('Tab');

  await page.getByRole('textbox', { name: 'Message Ask Ulmira' }).focus();
  // Starts from a focused control, not from nowhere. The field exists only in an open panel, so a
  // count of zero after forty presses shows that none of them opened it.
  for (let press = 0; press < 40; press++) await page.keyboard.press('Tab');
  expect(await field.count()).toBe(0);
});
