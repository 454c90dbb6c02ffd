import { expect, test } from 'vitest';
import { AgentShare } from './agent-share.js';

test('an agent has ten open at most, the user as many as there is room for', async () => {
  const open = new Set<string>();
  const share = new AgentShare((name) => open.has(name), 'Ten are open.');
  const begin = (agentId: string | undefined, name: string) => share.begin(agentId, name, async () => open.add(name));
  const names = Array.from({ length: 11 }, (_, index) => `${index}`);
  const ends = await Promise.allSettled(names.map((name) => begin('writer', name)));
  expect(ends.map(({ status }) => status)).toEqual([...Array(10).fill('fulfilled'), 'rejected']);
  await begin('writer', '3');
  await begin('reader', 'another');
  await begin(undefined, 'the user’s');
  open.delete('5');
  await begin('writer', '10');
  await expect(begin('writer', '11')).rejects.toMatchObject({ code: 'INVALID_REQUEST' });
});
