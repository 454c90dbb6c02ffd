import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Step } from '../kit/scripted-provider.js';
import { Workbench } from './workbench.js';

test('an execution can be stopped at every stage, and the conversation goes on', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const cancel = ({ id }: { id: string }) => application.ask('execution.cancel', { executionId: id });
  const list: Step = { call: 'ruruvevev', arguments: { operation: 'agents.list' } };
  const never = new Promise(() => {});
  provider.otherwise(() => [{ wait: never }]);
  const stages: [stage: string, answers: Step[][], requests: number][] = [
    ['at once', [], 0],
    ['before the model answers', [[{ wait: never }]], 1],
    ['in the middle of a text', [[{ text: 'Once' }, { wait: never }]], 1],
    ['after a tool call', [[list], [{ text: 'Twice' }, { wait: never }]], 2],
  ];
  for (const [stage, answers, requests] of stages) {
    provider.requests.length = 0;
    provider.script(...answers);
    const execution = await bench.start(`Stop ${stage}.`);
    while (provider.requests.length < requests) await wait(5);
    const texts = answers.flat().flatMap((step) => ('text' in step ? step.text : []));
    const preview = async () =>
      (await application.ask('execution.status', { executionId: execution.id })).outputPreview;
    while (texts.length > 0 && !(await preview())) await wait(5);
    const stopped = { id: execution.id, status: 'cancelled', outputPreview: texts.join(''), failure: null };
    expect(await cancel(execution), stage).toMatchObject(stopped);
    expect(await cancel(execution), stage).toMatchObject(stopped);
  }

  provider.say('Still with you.');
  expect(await bench.say('Are you there?')).toMatchObject({ status: 'succeeded', outputPreview: 'Still with you.' });
});

test('a time limit ends what takes too long, and keeps what was written', async () => {
  const bench = await Workbench.open();
  await bench.application.ask('settings.update', { executionTimeoutSeconds: 2 });
  bench.provider.script([{ text: 'I am thinking' }, { wait: new Promise(() => {}) }]);
  expect(await bench.say('Take your time.')).toMatchObject({
    status: 'failed',
    outputPreview: 'I am thinking',
    failure: { code: 'EXECUTION_TIMEOUT' },
  });
  bench.provider.say('Done.');
  expect(await bench.say('Be quick.')).toMatchObject({ status: 'succeeded' });
});

test('the creator of agents may stop others but not itself, and quitting waits for nobody', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.otherwise(({ messages, prompt }) => {
    const last = messages.at(-1);
    if (last?.role === 'tool') return [{ text: last.text }];
    const [id] = /[0-9a-f]{8}-[0-9a-f-]{27}/.exec(prompt.slice(prompt.indexOf('Stop'))) ?? [];
    if (!prompt.includes('Stop')) return [{ text: 'Working' }, { wait: new Promise(() => {}) }];
    return [{ call: 'ruruvevev', arguments: { operation: 'execution.cancel', input: { executionId: id } } }];
  });
  const other = await bench.start('Work.');
  expect((await bench.say(`Stop ${other.id}`, 'create-agent')).outputPreview).toContain('"status":"cancelled"');
  await bench.start('Work.');
  expect(await application.stop()).toBe(0);
});
