import { randomUUID } from 'node:crypto';
import { appendFile, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { readConversation } from '../../src/page/chat/transport/conversation-reader.js';
import type { Bridge } from '../../src/page/shared/bridge.js';
import { Workbench } from '../execution/workbench.js';
import { compare } from './compare.js';

const agentId = 'dar-idovad';

test('the conversation', async () => {
  const bench = await Workbench.open();
  const { application } = bench;
  bench.provider.say('Hello.');
  await bench.say('Hello'); // its worker is warm now

  await compare("first text, after the provider's first byte", {
    measured: () => firstText(bench),
    baseline: () => application.ask('app.status'),
    budget: '50 ms',
  });

  const file = await conversationFile(bench);
  await lengthen(file, 5_000);
  const api = { invoke: application.invoke.bind(application) } as unknown as Bridge;
  await compare('open a conversation of 5,000 messages', {
    measured: async () => {
      await lengthen(file, 2); // so that nobody remembers it
      await new Promise<void>((shown, reject) => {
        readConversation(api, agentId, { onEnd: () => shown() }).catch(reject);
      });
    },
    baseline: () => entriesIn(file),
    budget: '300 ms',
  });
});

async function firstText(bench: Workbench): Promise<number> {
  const { provider, application } = bench;
  const asked = provider.requests.length;
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  provider.script([{ wait: answered }, { text: 'First words' }, { wait: 500 }]);
  const execution = await bench.start('Say something');
  while (provider.requests.length === asked) await wait(1);
  const begin = performance.now();
  answer();
  while (!(await application.ask('execution.output', { executionId: execution.id })).text);
  const time = performance.now() - begin;
  await bench.ended(execution);
  return time;
}

async function conversationFile({ application }: Workbench): Promise<string> {
  const { agents } = await application.ask('agents.list');
  const folder = join(agents.find(({ id }) => id === agentId)?.directory ?? '', '.ruravo', 'sessions');
  const [name = ''] = (await readdir(folder)).filter((entry) => entry.endsWith('.jsonl'));
  return join(folder, name);
}

const entriesIn = async (file: string) =>
  (await readFile(file, 'utf8'))
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));

/** Repeats the last question and its answer until there are so many messages more. */
async function lengthen(file: string, count: number): Promise<void> {
  const entries = await entriesIn(file);
  const turn = entries.filter(({ type }) => type === 'message').slice(-2);
  expect(turn.map(({ message }) => message.role)).toEqual(['user', 'assistant']);
  let { id: parentId } = entries.at(-1);
  let text = '';
  for (let number = 0; number < count; number++) {
    const id = randomUUID();
    text += `${JSON.stringify({ ...turn[number % 2], id, parentId })}\n`;
    parentId = id;
  }
  await appendFile(file, text);
}
