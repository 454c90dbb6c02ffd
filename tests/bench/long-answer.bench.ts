import { setTimeout as wait } from 'node:timers/promises';
import { test } from 'vitest';
import { openChat } from '../chat/open-chat.js';
import type { Step } from '../kit/scripted-provider.js';
import { noteMedians } from './compare.js';

const ROUNDS = 5;
const ROWS = 600;
/** Several times as fast as the quickest models. */
const ROW_MS = 10;

test('an answer with a long table', async () => {
  const { chat, provider } = await openChat();
  const times = { shown: [] as number[], written: [] as number[] };
  for (let round = 1; round <= ROUNDS; round++) {
    const rows = Array.from({ length: ROWS }, (_, row): Step[] => [
      { text: `| acc-b${row} | Power **loss** on both supplies | row ${row + 1} of table ${round} |\n` },
      { wait: ROW_MS },
    ]);
    provider.script([{ text: '| Switch | Cause | Row |\n| --- | --- | --- |\n' }, ...rows.flat()]);
    const asked = provider.requests.length;
    const last = chat.page.waitForFunction(
      (text) => [...document.getElementsByTagName('article')].at(-1)?.textContent?.includes(text),
      `row ${ROWS} of table ${round}`,
      { polling: 'raf', timeout: 0 },
    );
    await chat.send(`Table ${round}`);
    while (provider.requests.length === asked) await wait(1);
    const begin = performance.now();
    const time = () => performance.now() - begin;
    const [shown, written] = await Promise.all([last.then(time), provider.requests.at(-1)?.closed.then(time)]);
    times.shown.push(shown);
    times.written.push(written ?? Number.NaN);
    await chat.button('Send message').waitFor();
  }
  noteMedians(`${ROWS} rows on screen, beside their provider`, times.shown, times.written, '1.1 × the provider');
});
