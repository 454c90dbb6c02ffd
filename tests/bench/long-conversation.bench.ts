import { setTimeout as wait } from 'node:timers/promises';
import { test } from 'vitest';
import { openChat } from '../chat/open-chat.js';
import { compare, noteMedians } from './compare.js';
import { assistantFolder, lengthen } from './long-conversation.js';

const ROUNDS = 9;
const BUDGET = '1.3 × a short one';
/** A quick model takes so long until its first word. */
const MODEL_MS = 300;

test('5,000 messages in the window, beside 40', async () => {
  const [long, short] = [await converse(2_500), await converse(20)];
  await compare('open 5,000 messages in the window', { measured: long.open, baseline: short.open, budget: BUDGET });

  const times = { long: [await long.ask()], short: [await short.ask()] };
  for (let round = 1; round < ROUNDS; round++) {
    times.long.push(await long.ask());
    times.short.push(await short.ask());
  }
  for (const [path, part, budget] of [
    ['own words on screen, after 5,000 messages', 'own', `${BUDGET}, or one frame more (17 ms)`],
    ['answer of a quick model on screen, after them', 'answer', BUDGET],
  ] as const) {
    const [own, other] = [times.long, times.short].map((all) => all.map((time) => time[part]));
    noteMedians(path, own ?? [], other ?? [], budget);
  }
});

/** A window whose conversation has so many questions behind it. */
async function converse(questions: number) {
  const { chat, provider, desktop } = await openChat();
  const { page, input } = chat;
  provider.otherwise(({ prompt }) => [{ wait: MODEL_MS }, { text: `You said: ${/Question \d+/.exec(prompt)?.[0]}.` }]);
  let count = 0;

  /** Gives the time from the next key or click until the end of the conversation has that text. */
  const shown = (text: string) => page.evaluate(timeUntilShown, text);

  /** Gives the time until the user's own words stand there, and until the answer does. */
  const ask = async () => {
    const text = `Question ${++count}`;
    await input.fill(text);
    const times = Promise.all([shown(text), shown(`You said: ${text}.`)]);
    await input.press('Enter');
    const [own, answer] = await times;
    await chat.button('Send message').waitFor();
    await wait(500); // a person reads, and a spare worker may come
    return { own, answer };
  };

  const choose = async (title: string, last: string) => {
    await chat.button('Recent chats').click();
    const list = page.getByRole('dialog', { name: 'Recent chats' });
    const entry = list.getByRole('button', { name: title });
    await entry.waitFor();
    const time = shown(`You said: ${last}.`);
    await entry.dispatchEvent('click');
    await time;
    await list.waitFor({ state: 'detached' }); // or the next click on its button closes it
    return time;
  };

  await ask();
  await lengthen(await assistantFolder(desktop.application), questions);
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

/** Runs in the page, and looks at its end alone: to search a long conversation would take longer itself. */
function timeUntilShown(text: string): Promise<number> {
  const articles = document.getElementsByTagName('article');
  return new Promise((resolve) => {
    const start = () => {
      const begin = performance.now();
      const look = () => {
        const isThere = [1, 2, 3].some((place) => articles[articles.length - place]?.textContent?.includes(text));
        if (isThere) resolve(performance.now() - begin);
        else requestAnimationFrame(look);
      };
      look();
    };
    for (const event of ['keydown', 'click']) addEventListener(event, start, { capture: true, once: true });
  });
}
