import { setTimeout as wait } from 'node:timers/promises';
import { test } from 'vitest';
import { openChat } from '../chat/open-chat.js';
import { compare, noteMedians } from './compare.js';
import { assistantFolder, lengthen } from './long-conversation.js';

const ROUNDS = 9;
const BUDGET = '1.3 × a short one';

test('5,000 messages in the window, beside a few', async () => {
  const [long, short] = [await converse(2_500), await converse(0)];
  await compare('open 5,000 messages in the window', { measured: long.open, baseline: short.open, budget: BUDGET });

  const times = { long: [await long.ask()], short: [await short.ask()] };
  for (let round = 1; round < ROUNDS; round++) {
    times.long.push(await long.ask());
    times.short.push(await short.ask());
  }
  for (const [path, part] of [
    ['own words on screen, after 5,000 messages', 'own'],
    ['answer on screen, after 5,000 messages', 'answer'],
  ] as const) {
    const [own, other] = [times.long, times.short].map((all) => all.map((time) => time[part]));
    noteMedians(path, own ?? [], other ?? [], BUDGET);
  }
});

/** A window whose conversation has so many questions behind it. */
async function converse(questions: number) {
  const { chat, provider, desktop } = await openChat();
  const { page, log, input } = chat;
  provider.otherwise(({ prompt }) => [{ text: `You said: ${/Question \d+/.exec(prompt)?.[0]}.` }]);
  let count = 0;

  /** Gives the time until the user's own words stand there, and until the answer does. */
  const ask = async () => {
    const text = `Question ${++count}`;
    await input.fill(text);
    const begin = performance.now();
    await input.press('Enter');
    await log.getByText(text, { exact: true }).waitFor();
    const own = performance.now() - begin;
    await log.getByText(`You said: ${text}.`).waitFor();
    const answer = performance.now() - begin;
    await chat.button('Send message').waitFor();
    await wait(500); // a person reads, and a spare worker may come
    return { own, answer };
  };

  const choose = async (title: string, last: string) => {
    await chat.button('Recent chats').click();
    const list = page.getByRole('dialog', { name: 'Recent chats' });
    const entry = list.getByRole('button', { name: title });
    await entry.waitFor();
    const begin = performance.now();
    await entry.dispatchEvent('click');
    await log.getByText(`You said: ${last}.`).last().waitFor();
    const time = performance.now() - begin;
    await list.waitFor({ state: 'detached' }); // or the next click on its button closes it
    return time;
  };

  await ask();
  if (questions > 0) await lengthen(await assistantFolder(desktop.application), questions);
  await chat.button('New session').click();
  await page.getByRole('heading', { name: 'What would you like to do?' }).waitFor();
  await ask();
  return {
    ask,
    open: async () => {
      await choose('Question 2', 'Question 2');
      return choose('Question 1', 'Question 1');
    },
  };
}
