import { readFile } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Step } from '../kit/scripted-provider.js';
import { openChat, showChat } from './open-chat.js';

const patience = { timeout: 10_000 };

test('an answer goes on behind a closed window, and survives the end of the application', async () => {
  const { chat, provider, desktop } = await openChat();
  const { application } = desktop;
  let goOn = () => {};
  const closed = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  provider.script(
    [{ text: 'First' }, { wait: closed }, { text: ' of all.' }, { call: 'ls', arguments: { path: '.' } }],
    [{ text: 'Second.' }, { wait: new Promise(() => {}) }],
  );
  await chat.send('Tell me everything');
  await chat.log.getByText('First').waitFor();
  await chat.page.close();
  await expect.poll(() => application.ask('desktop.status'), patience).toMatchObject({ visible: false });
  await application.ask('desktop.show');
  const second = await showChat(desktop);
  await second.log.getByText('First').waitFor();
  goOn();
  await second.log.getByText('Second.').waitFor();
  await second.button('Execution process · 2').click();
  await second.log.getByText('First of all.').waitFor();
  await second.input.fill('Half a sentence');

  await application.kill();
  await application.start();
  const third = await showChat(desktop);
  await third.log.getByText('Tell me everything').waitFor();
  await third.replies.getByText('Failed').waitFor();
  await expect.poll(() => third.input.inputValue(), patience).toBe('Half a sentence');
  provider.say('Still here.');
  await third.input.press('Enter');
  await third.log.getByText('Still here.').waitFor();
  await third.button('Send message').waitFor();

  const asked = provider.requests.length;
  provider.script([{ silence: true }]);
  await third.send('And now?');
  await expect.poll(() => provider.requests.length, patience).toBe(asked + 1);
  await application.kill();
  await application.start();
  await (await showChat(desktop)).log.getByText('Execution was interrupted').waitFor(); // although no word of it is there
});

test('what was typed survives the end of the browser', async () => {
  const { chat, desktop } = await openChat();
  await chat.input.fill('Half a sentence');
  await delay(3_000); // by itself, the browser would keep it in memory for longer
  const browser = await chat.page.context().browser()?.newBrowserCDPSession();
  void browser?.send('Browser.crash').catch(() => {});
  await expect.poll(() => desktop.application.ask('desktop.status'), patience).toMatchObject({ visible: false });
  await desktop.application.ask('desktop.show');
  const { input } = await showChat(desktop);
  await expect.poll(() => input.inputValue(), patience).toBe('Half a sentence');
});

test('a message that was about to be sent is there again with its files', async () => {
  const { chat, provider, desktop } = await openChat();
  const plan = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Room 5') };
  const picture = Buffer.concat([await readFile('resources/tray.png'), Buffer.alloc(50_000)]); // more than one reply holds
  const rack = { name: 'rack.png', mimeType: 'image/png', buffer: picture };
  await chat.page.getByLabel('Choose files').setInputFiles(plan);
  await chat.page.getByRole('list', { name: 'Uploaded files' }).getByText('plan.txt').waitFor();
  await chat.page.getByLabel('Choose images').setInputFiles(rack);
  await chat.input.fill('Read this');
  await chat.page.getByRole('list', { name: 'Attached images' }).getByText('rack.png').waitFor();
  await chat.page.close();
  await desktop.application.ask('desktop.show');
  const later = await showChat(desktop);
  await later.page.getByRole('list', { name: 'Uploaded files' }).getByText('plan.txt').waitFor();
  await later.page.getByRole('list', { name: 'Attached images' }).getByText('rack.png').waitFor();
  provider.say('I have it.');
  await later.input.press('Enter');
  await later.log.getByText('I have it.').waitFor();
  await later.log.getByText('plan.txt').waitFor();

  // Which of all uploaded files "this" is, the model is told, and people see it for as long as the conversation lasts.
  expect(provider.requests.at(-1)?.prompt).toContain(
    'Read this\n\nFiles uploaded with this message: ["work/uploads/plan.txt"]',
  );
  await later.page.close();
  await desktop.application.ask('desktop.show');
  const { log } = await showChat(desktop);
  await log.getByText('plan.txt').waitFor();
  const width = () =>
    log.getByRole('img', { name: 'rack.png' }).evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width, patience).toBe(48);
});

test('what the assistant hands over behind a closed window goes on when it opens again', async () => {
  const { chat, provider, desktop } = await openChat();
  let goOn = () => {};
  const closed = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const handoff = { operation: 'agents.handoff', input: { targetId: 'network-query' } };
  provider.script(
    [{ text: 'One moment.' }, { wait: closed }, { call: 'ruruvevev', arguments: handoff }],
    [{ text: 'The specialist takes over.' }],
    [{ text: 'Room 5 is quiet.' }],
  );
  await chat.send('How is room 5?');
  await chat.log.getByText('One moment.').waitFor();
  await chat.page.close();
  await expect.poll(() => desktop.application.ask('desktop.status'), patience).toMatchObject({ visible: false });
  goOn();
  await expect.poll(() => provider.requests.length, patience).toBe(2);
  await desktop.application.ask('desktop.show');
  const later = await showChat(desktop);
  await later.page.getByRole('region', { name: 'Agent handoff' }).getByText('Room 5 is quiet.').waitFor();
});

test('the answer to a run of 600 steps is there, now and later', async () => {
  const { chat, provider, desktop } = await openChat();
  const refused = { path: 5 }; // the soonest end of a step
  const steps: Step[] = Array.from({ length: 30 }, () => ({ call: 'ls', arguments: refused }));
  provider.script(...Array.from({ length: 20 }, () => steps), [{ text: 'All is well.' }]);
  await chat.send('Check everything');
  await chat.log.getByText('All is well.').waitFor({ timeout: 30_000 });
  await chat.button('Send message').waitFor();
  await chat.log.getByText('Check everything').waitFor();
  await chat.page.close();
  await desktop.application.ask('desktop.show');
  const later = await showChat(desktop);
  await later.log.getByText('All is well.').waitFor();
  await later.log.getByText('Check everything').waitFor(); // before the steps that are read at once
});
