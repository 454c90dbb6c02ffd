import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Workbench } from '../execution/workbench.js';

async function openWithCounter() {
  const bench = await Workbench.open();
  const agent = { name: 'Counter', instructions: 'Count the lines of the list.' };
  const { id: agentId } = await bench.application.ask('agents.create', agent, 'counter');
  return { ...bench, bench, agentId };
}

test('an agent that counts wrongly is reviewed by its run, and counts right with the new version', async () => {
  const { application, provider, bench, agentId } = await openWithCounter();
  provider.otherwise(({ messages, prompt }) => {
    const knows = messages.some(({ text }) => text.includes('the last one too'));
    if (!prompt.includes('evolution engine')) return [{ text: knows ? 'There are 3 lines.' : 'There are 2 lines.' }];
    const updatedAgentsMd = 'Count the lines of the list, the last one too.';
    const answer = { reviewSummary: '計算時包含最後一行。', reviewOnly: false, updatedAgentsMd };
    return [{ text: `\`\`\`json\n${JSON.stringify(answer)}\n\`\`\`` }];
  });
  const { id: executionId } = await bench.say('How many lines has "a, b, c"?', agentId);

  const request = 'It was 3 lines.';
  const reply = await application.ask('agents.improvements.evolve', { agentId, executionId, request });
  expect(reply).toMatchObject({ summary: '計算時包含最後一行。', mutated: true, applied: null });
  const question = provider.requests.at(-1);
  expect(question?.tools).toEqual([]);
  expect(question?.prompt).toContain('Output/Detail: There are 2 lines.');
  expect((await bench.say('And now?', agentId)).outputPreview).toBe('There are 2 lines.');

  const improvementId = reply.improvement?.id ?? '';
  await application.ask('agents.improvements.apply', { agentId, improvementId, expectedRevision: 1 });
  expect((await bench.say('How many lines has "a, b, c"?', agentId)).outputPreview).toBe('There are 3 lines.');
});

test('quitting does not wait for a model that is silent', async () => {
  const { application, provider, agentId } = await openWithCounter();
  provider.otherwise(() => [{ silence: true }]);
  const review = application.refusal('agents.improvements.evolve', { agentId });
  while (provider.requests.length === 0) await wait(5);
  const begun = Date.now();
  expect(await application.stop()).toBe(0);
  expect(Date.now() - begun).toBeLessThan(10_000);
  expect((await review).message).toMatch(/The application is closing\.$/);
});
