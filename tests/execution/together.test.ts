import { expect, test } from 'vitest';
import { Workbench } from './workbench.js';

test('agents work side by side, each on one thing', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  let release = () => {};
  const both = new Promise<void>((resolve) => {
    release = resolve;
  });
  provider.otherwise(async ({ prompt }) => {
    if (provider.requests.length === 2) release(); // neither gets an answer before both have asked
    return [{ wait: both }, { text: prompt.includes('One') ? 'First.' : 'Second.' }];
  });
  const start = (id: string, prompt: string) =>
    application.invoke('execution.start', { target: { id, name: id, kind: 'agent' }, prompt });

  const replies = await Promise.all([
    start('dar-idovad', 'One'),
    start('dar-idovad', 'Two'),
    start('create-agent', 'Three'),
  ]);
  const codes = replies.map((reply) => (reply.ok ? '' : reply.error.code));
  expect([codes.slice(0, 2).toSorted(), codes[2]]).toEqual([['', 'EXECUTION_BUSY'], '']); // whichever came first
  const ids = replies.flatMap((reply) => (reply.ok ? [reply.data as { id: string }] : []));
  const ends = await Promise.all(ids.map((execution) => bench.ended(execution)));
  expect(ends).toMatchObject([
    { outputPreview: expect.stringMatching(/^(First|Second)\.$/) },
    { outputPreview: expect.stringMatching(/Second\.$/) },
  ]);
});

test('the assistant hands a request over, and the other agent gets it whole', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const { id: poet } = await application.ask('agents.create', { name: 'Poet', purpose: 'Write poems' }, 'poet');
  provider.otherwise(({ messages, prompt }) => {
    if (messages.at(-1)?.role === 'tool') return [{ text: 'The poet will take over.' }];
    if (prompt.includes('Original user request:')) return [{ text: 'Roses are red.' }];
    const input = { targetId: poet, context: 'It is for a birthday.' };
    return [{ call: 'ruruvevev', arguments: { operation: 'agents.handoff', input } }];
  });
  const source = await bench.say('Write me a poem.');
  expect(source).toMatchObject({ status: 'succeeded', handoff: { target: { id: poet } } });
  const receiver = await application.ask('agents.handoff.continue', { executionId: source.id });
  expect(await bench.ended(receiver)).toMatchObject({ target: { id: poet }, outputPreview: 'Roses are red.' });
  expect(provider.requests.at(-1)?.prompt).toMatch(/Write me a poem\..*It is for a birthday\./s);
});
