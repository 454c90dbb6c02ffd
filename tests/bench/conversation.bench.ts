import { setTimeout as wait } from 'node:timers/promises';
import { test } from 'vitest';
import { readConversation } from '../../src/page/chat/transport/conversation-reader.js';
import type { Bridge } from '../../src/page/shared/bridge.js';
import { Workbench } from '../execution/workbench.js';
import { compare } from './compare.js';
import { agentId, assistantFolder, conversationFile, lengthen, linesOf } from './long-conversation.js';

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

  const folder = await assistantFolder(application);
  await lengthen(folder, 2_500);
  const file = await conversationFile(folder);
  const api = { invoke: application.invoke.bind(application) } as unknown as Bridge;
  await compare('open a conversation of 5,000 messages', {
    measured: async () => {
      await lengthen(folder, 1); // so that nobody remembers it
      await new Promise<void>((shown, reject) => {
        readConversation(api, agentId, { onEnd: () => shown() }).catch(reject);
      });
    },
    baseline: async () => (await linesOf(file)).map((line) => JSON.parse(line)),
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
