import { expect, test } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';

const agentId = 'dar-idovad';

test('what is remembered reaches the next execution', async () => {
  const { ask, data, started } = await openTestHost();
  const note = { agentId, key: 'tone', expectedRevision: 0, sourceQuote: 'Please be brief.' };
  expect(await data('agents.memory.save', { ...note, text: 'Be brief.' })).toEqual({
    agentId,
    key: 'tone',
    revision: 1,
    action: 'saved',
  });
  expect(await ask('agents.memory.forget', note)).toMatchObject({ error: { code: 'AGENT_CONFLICT' } });
  expect(await data('agents.memory.read', { agentId })).toMatchObject({ revision: 1, nextOffset: 17, complete: true });
  await data('execution.start', { target: { id: agentId, name: 'Ask', kind: 'ask' }, prompt: 'Hello' });
  expect((await started()).started[0]?.agentContext?.memory).toMatchObject({ content: '## tone\nBe brief.' });
});
