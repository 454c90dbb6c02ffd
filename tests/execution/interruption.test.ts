import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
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
