import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openChat } from './open-chat.js';

const patience = { timeout: 10_000 };
const never = new Promise(() => {});
const gif = Buffer.from('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==', 'base64');

const report = `Two came back. **acc-b2-07** did not:

| Switch | Now |
| --- | --- |
| acc-b2-07 | Uplink unstable |

\`\`\`sh
show log | grep uplink
\`\`\``;

test('a first conversation, with thoughts, steps, a table, code, Chinese and files', async () => {
  const { chat, provider, desktop } = await openChat();
  const { page, log, input } = chat;
  provider.script(
    [{ thinking: 'The folder knows.' }, { text: 'I look.' }, { call: 'ls', arguments: { path: '.' } }],
    [{ text: report }],
    [{ text: 'I have it.' }],
  );
  await input.click();
  await compose(page, ['ㄔ', '重啟'], '重啟了嗎？');
  await input.press('Enter');
  await log.getByRole('cell', { name: 'Uplink unstable' }).waitFor();
  await log.locator('code').getByText('show log | grep uplink').waitFor();
  await chat.button('Send message').waitFor();
  expect(provider.requests[0]?.prompt).toContain('重啟了嗎？');
  await chat.replies.getByRole('button', { name: /Execution process · \d/ }).click();
  await log.getByText('I look.').waitFor();
  await log.getByRole('button', { name: 'Model thinking' }).first().click();
  await log.getByText('The folder knows.').waitFor();

  const image = { name: 'rack.gif', mimeType: 'image/gif', buffer: gif };
  await page.getByLabel('Choose images').setInputFiles(image);
  await page.getByLabel('Choose files').setInputFiles({ ...image, name: 'plan.txt', mimeType: 'text/plain' });
  await page.getByRole('list', { name: 'Uploaded files' }).getByText('plan.txt').waitFor();
  await page.keyboard.press('Enter');
  await log.getByText('I have it.').waitFor();
  await chat.button('Send message').waitFor();
  await log.getByRole('img', { name: 'rack.gif' }).waitFor();
  const { agentDirectory = '' } = await desktop.application.ask('execution.status');
  expect(await readFile(join(agentDirectory, 'work/uploads/plan.txt'))).toEqual(gif);
});

/** Types as an input method does: what is being composed changes, and Enter takes it. */
async function compose(page: Page, stages: string[], word: string): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  for (const text of stages) {
    const end = text.length;
    await browser.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 };
  await browser.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter });
  await browser.send('Input.insertText', { text: word });
  await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter });
}

test('while the agent works it can be corrected, given more to do, and stopped', async () => {
  const { chat, provider } = await openChat();
  let goOn = () => {};
  const heard = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  provider.script(
    [{ text: 'Comparing all switches.' }, { wait: heard }, { call: 'ls', arguments: { path: '.' } }],
    [{ text: 'Building B is fine.' }],
    [{ text: 'The routers' }, { wait: never }],
    [{ text: 'Gladly.' }],
  );
  await chat.send('Compare the switches');
  await chat.log.getByText('Comparing all switches.').waitFor();
  await chat.input.fill('Only building B');
  await chat.button('Insert message').click();
  const sent = chat.page.getByRole('list', { name: 'Messages sent while running' });
  await sent.getByText('Insert message · Waiting to be read').waitFor();
  await expect.poll(() => chat.input.inputValue(), patience).toBe('');
  await chat.input.fill('Then the routers');
  await chat.button('Queue message').click();
  await sent.getByText('Queue message · Waiting to be read').waitFor();
  goOn();
  await chat.log.getByText('The routers', { exact: true }).waitFor();
  expect(provider.requests.slice(1, 3).map(({ prompt }) => prompt)).toEqual(['Only building B', 'Then the routers']);
  await chat.button('Stop response').click();
  await chat.replies.last().getByText('Stopped').waitFor();
  await chat.send('Thank you');
  await chat.log.getByText('Gladly.').waitFor();
  await chat.button('Send message').waitFor();
  const said = await chat.log.getByRole('article').allInnerTexts();
  expect(said.map((text) => text.split('\n').at(-1))).toEqual([
    'Compare the switches',
    'Execution process · 1', // the call that had not begun was left out
    'Only building B',
    'Building B is fine.',
    'Then the routers',
    'The routers',
    'Thank you',
    'Gladly.',
  ]);
});

test('the assistant hands a request over, and both conversations lead to each other', async () => {
  const { chat, provider } = await openChat();
  const handoff = { operation: 'agents.handoff', input: { targetId: 'network-query' } };
  provider.script(
    [{ call: 'ruruvevev', arguments: handoff }],
    [{ text: 'A specialist goes on.' }],
    [{ text: 'The supply is too weak.' }],
  );
  await chat.send('Why does the uplink drop?');
  const card = chat.page.getByRole('region', { name: 'Agent handoff' });
  await card.getByText('Response ready').waitFor();
  await card.getByRole('button', { name: 'View conversation / reply' }).click();
  const specialist = chat.page.getByRole('region', { name: 'Chat with Network Query' });
  await specialist.getByText('The supply is too weak.').waitFor();
  await specialist.getByRole('button', { name: 'Return to original conversation' }).click();
  await card.getByText('The supply is too weak.').waitFor();
});

test('each conversation keeps what was being written in it', async () => {
  const { chat, provider } = await openChat();
  const { page, input, log } = chat;
  const talkAbout = async (name: string) => {
    provider.say(`About ${name}.`);
    await chat.send(name);
    await log.getByText(`About ${name}.`).waitFor();
    await chat.button('Send message').waitFor();
  };
  await talkAbout('Switches');
  await chat.button('New session').click();
  await page.getByRole('heading', { name: 'What would you like to do?' }).waitFor();
  await talkAbout('Routers');

  const choose = async (name: string) => {
    await chat.button('Recent chats').click();
    const list = page.getByRole('dialog', { name: 'Recent chats' });
    await list.getByRole('button', { name }).click();
    await list.waitFor({ state: 'detached' }); // or the next click on its button closes it
    await log.getByText(`About ${name}.`).waitFor();
  };
  await input.fill('about routers');
  await choose('Switches');
  expect(await input.inputValue()).toBe('');
  await input.fill('about switches');
  await choose('Routers');
  expect(await input.inputValue()).toBe('about routers');
  await choose('Switches');
  expect(await input.inputValue()).toBe('about switches');
});
