import { expect, test } from 'vitest';
import { runClient } from '../kit/client.js';
import { Workbench } from './workbench.js';

test('a first conversation from the command line', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.say('Hello to you.');
  provider.say('Still here.');
  const { variables } = application;
  const run = async (...args: string[]) => {
    const { envelope } = await runClient(args, { variables });
    if (!envelope.ok) throw new Error(envelope.error.message);
    return envelope.data as Record<string, string>;
  };
  const { id = '', sessionId = '' } = await run('execution', 'start', '--prompt', 'Hello');
  expect(await bench.ended({ id })).toMatchObject({ status: 'succeeded' });
  expect(await run('execution', 'status')).toMatchObject({ id, status: 'succeeded' });
  expect(await run('execution', 'output', '--id', id)).toMatchObject({ text: 'Hello to you.', complete: true });

  const again = ['execution', 'start', '--prompt', 'And now?', '--idempotency-key', 'second'];
  expect(await runClient(again, { variables })).toMatchObject({ exitCode: 1, envelope: { ok: false } });
  const known = ['execution', 'start', '--prompt', 'And now?', '--expected-session-id', sessionId];
  const replies = await Promise.all([0, 1].map(() => run(...known, '--idempotency-key', 'third')));
  expect(replies[0]).toEqual(replies[1]);
  expect(await bench.ended({ id: replies[0]?.id ?? '' })).toMatchObject({ outputPreview: 'Still here.' });
});

test('many turns, each with all that was said before', async () => {
  const bench = await Workbench.open();
  const { provider } = bench;
  provider.otherwise(({ messages }) => {
    const last = messages.at(-1);
    if (last?.role === 'tool') return [{ text: last.text.includes('create-agent') ? 'Six.' : last.text }];
    if (last?.text.includes('How many agents')) {
      return [{ call: 'ruruvevev', arguments: { operation: 'agents.list', input: { limit: 10 } } }];
    }
    return [{ text: `Answer ${messages.filter(({ role }) => role === 'user').length}.` }];
  });
  for (let turn = 1; turn <= 8; turn++) {
    const prompt = turn === 4 ? 'How many agents are there?' : `Question ${turn}`;
    expect(await bench.say(prompt)).toMatchObject({
      status: 'succeeded',
      outputPreview: turn === 4 ? 'Six.' : `Answer ${turn}.`,
    });
  }
  const said =
    provider.requests
      .at(-1)
      ?.messages.map(({ text }) => text)
      .join('\n') ?? '';
  expect(said).toMatch(/Question 1\b.*Answer 1\..*How many agents.*Six\..*Question 7\b.*Answer 7\..*Question 8\b/s);
});
