import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { DataOf } from '../../src/contracts/families.js';
import { Workbench } from './workbench.js';

test('a killed application goes on with all that was said', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.say('Nice to meet you, Ada.');
  await bench.say('My name is Ada.');
  provider.script([{ text: 'Let me think' }, { wait: new Promise(() => {}) }]);
  const { id: executionId } = await bench.start('What is seven times six?');
  while (!(await application.ask('execution.status', { executionId })).outputPreview) await wait(5);
  await application.kill();
  await application.start();

  const interrupted = { id: executionId, status: 'failed', failure: { code: 'EXECUTION_FAILED' } };
  expect(await application.ask('execution.status')).toMatchObject(interrupted);
  expect(await application.ask('execution.cancel', { executionId })).toMatchObject(interrupted);
  provider.say('Forty-two, Ada.');
  expect(await bench.say('Well?')).toMatchObject({ status: 'succeeded' });
  const said = provider.requests
    .at(-1)
    ?.messages.map(({ text }) => text)
    .join('\n');
  expect(said).toMatch(/My name is Ada\..*Nice to meet you, Ada\..*seven times six.*Well\?/s);
});

test('nothing that was accepted is lost, also when the application is killed or the agent stopped at once', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.otherwise(() => [{ wait: new Promise(() => {}) }]);
  const agentId = 'dar-idovad';
  const heard = async () => {
    const texts: string[] = [];
    for (let offset: number | null = 0; offset !== null; ) {
      const { messages, nextOffset }: DataOf<'sessions.read'> = await application.ask('sessions.read', {
        agentId,
        offset,
      });
      texts.push(...messages.flatMap(({ role, text }) => (role === 'user' ? text : [])));
      offset = nextOffset;
    }
    return texts;
  };
  const restart = async () => {
    await application.kill();
    await application.start();
  };

  const said: string[] = [];
  const say = (text: string) => {
    said.push(text);
    return bench.start(text);
  };
  for (const delay of [0, 50, 200]) {
    await say(`Killed after ${delay} ms.`);
    await wait(delay);
    await restart();
    expect(await heard()).toEqual(said);
  }

  const { id: executionId } = await say('Stopped at once.');
  await application.ask('execution.cancel', { executionId });
  expect(await heard()).toEqual(said);

  const running = await say('Go on.');
  while (provider.requests.at(-1)?.prompt.includes('Go on.') !== true) await wait(5);
  const inserted = {
    executionId: running.id,
    messageId: crypto.randomUUID(),
    mode: 'followUp',
    text: 'And then?',
  } as const;
  await application.ask('execution.message', inserted);
  said.push(inserted.text);
  await restart();
  expect(await heard()).toEqual(said);
});
