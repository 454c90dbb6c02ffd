import { expect, test } from 'vitest';
import { readAgentDirectory } from './agent-directory.js';
import { FakeHost, fakeAgent, refusal } from './bridge.fixture.js';

test('reads every page and joins the pieces of long records, in the order of the host', async () => {
  const host = new FakeHost();
  host.agents = Array.from({ length: 12 }, (_, n) => fakeAgent({ id: `agent-${n}`, name: 'n'.repeat(n * 8 + 1) }));
  host.agents.push(fakeAgent({ id: 'long', name: 'Long', purpose: '界'.repeat(1_000) }));
  const rows = await readAgentDirectory(host.api);
  expect(rows.map(({ id }) => id)).toEqual(host.agents.map(({ id }) => id));
  expect(rows.at(-1)?.description).toBe('界'.repeat(1_000));
  expect(host.count('agents.list')).toBe(3);
});

test('tells what an agent is for, and what it does now', async () => {
  const host = new FakeHost();
  host.agents = [
    fakeAgent({ id: 'one', name: 'One', defaultTask: 'Count' }),
    fakeAgent({ id: 'two', name: 'Two', purpose: 'Add', defaultTask: 'Count' }),
    fakeAgent({ id: 'three', name: 'Three' }),
  ];
  host.states = { one: { preparing: true, ready: false }, two: { ready: false } };
  const rows = await readAgentDirectory(host.api);
  expect(rows.map(({ task, description, status }) => [task, description, status])).toEqual([
    ['Count', '', 'Running'],
    ['Add', 'Add', 'Needs setup'],
    ['Talk to define a task', '', 'Ready'],
  ]);
});

test('an agent that changes meanwhile makes the whole read fail', async () => {
  const host = new FakeHost();
  const { 'agents.inspect': inspect } = host.answers;
  host.answers['agents.inspect'] = (input) => {
    const [agent] = host.agents;
    if (agent && input.agentId === agent.id) agent.revision++;
    return inspect?.(input) ?? Promise.reject();
  };
  await expect(readAgentDirectory(host.api)).rejects.toThrow('Agent state or retry identity changed');
});

test('an agent whose folder is lost is listed with the reason, beside all others', async () => {
  const host = new FakeHost();
  host.agents = [fakeAgent({ id: 'lost', name: 'Lost', revision: 4 }), fakeAgent({ id: 'kept', name: 'Kept' })];
  const { 'agents.inspect': inspect } = host.answers;
  host.answers['agents.inspect'] = (input) =>
    input.agentId === 'lost'
      ? refusal('AGENT_STORAGE_FAILED', 'agents.inspect')
      : (inspect?.(input) ?? Promise.reject());
  const [lost, kept] = await readAgentDirectory(host.api);
  expect(lost).toMatchObject({ name: 'Lost', revision: 4, status: 'Needs setup' });
  expect(lost?.task).toContain('Agent persistence failed');
  expect(kept).toMatchObject({ name: 'Kept', status: 'Ready' });
});
