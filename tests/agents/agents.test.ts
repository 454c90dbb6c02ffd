/*
 * Works on agents through the operations of one application, which is started once and keeps its
 * agents from test to test. Tests therefore count by name, or against the number found before. Of
 * the three ways to call, one gives the data of a success, one the error of a refusal, and invoke
 * the reply in either case. The third argument of a creation is its request key, which ties
 * repeated requests to one agent.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { AgentPageSchema } from '../../src/contracts/agents/agent-list.js';
import type { AgentTextPageSchema } from '../../src/contracts/agents/agents.js';
import { emptyResourceSelection } from '../../src/contracts/agents/resource-selection.js';
import { Application } from '../kit/application.js';
import { registerAgents } from '../kit/many-agents.js';

let application: Application;
beforeAll(async () => {
  application = await Application.create();
  await application.start();
});
afterAll(() => application.remove());

/**
 * Follows nextOffset in steps of ten until it is null, so the result is complete however many
 * agents there are.
 */
const listAll = async () => {
  const agents = [];
  for (let offset: number | null = 0; offset !== null; ) {
    const page: AgentPageSchema = await application.ask('agents.list', { offset, limit: 10 });
    agents.push(...page.agents);
    offset = page.nextOffset;
  }
  return agents;
};

it('makes one agent of twenty identical requests at once, and knows it after a restart', async () => {
  // The key is also the name of a property that every plain object inherits, so looking it up
  // carelessly would find something that was never stored.
  const create = () => application.ask('agents.create', { name: 'Report', new: true }, 'constructor');
  const created = await Promise.all(Array.from({ length: 20 }, create));
  expect(new Set(created.map(({ id }) => id)).size).toBe(1);
  await application.stop();
  await application.start();
  expect(await create()).toEqual(created[0]);
  expect((await listAll()).filter(({ name }) => name === 'Report')).toHaveLength(1);
  // The first differs in its name, the second only by a selection that is empty: even that makes
  // it another request under the same key.
  const others = [{ name: 'Other' }, { name: 'Report', new: true, resourceSelection: emptyResourceSelection() }];
  for (const other of others) {
    expect(await application.refusal('agents.create', other, 'constructor')).toMatchObject({
      code: 'AGENT_CONFLICT',
      message: expect.stringContaining('This request key was used with different content.'),
    });
  }
});

it('lets one of ten updates at the same revision win, and tells the others why', async () => {
  const { id: agentId } = await application.ask('agents.create', { name: 'Ten' }, 'ten');
  // All ten name revision 1. The first to be applied makes it 2, so the other nine no longer match
  // and must leave the agent unchanged.
  const update = (purpose: string) =>
    application.invoke('agents.update', { agentId, expectedRevision: 1, patch: { purpose } });
  const replies = await Promise.all(Array.from({ length: 10 }, (_, index) => update(`${index}`)));
  expect(replies.filter(({ ok }) => ok)).toHaveLength(1);
  for (const reply of replies) {
    if (!reply.ok) expect(reply.error).toMatchObject({ code: 'AGENT_CONFLICT', partialState: 'unchanged' });
  }
  expect(await application.ask('agents.inspect', { agentId })).toMatchObject({ revision: 2 });
});

// Names and keys that are hard to store: inherited properties, other scripts, joined emoji, the
// length of 80, and a path that climbs out of its folder.
it.each([
  ['__proto__', '__proto__'],
  ['toString', 'hasOwnProperty'],
  ['每日報告', '1'],
  ['📊 👩‍👩‍👧‍👦', '-'],
  ['é'.repeat(80), '_'],
  ['../../../etc', 'a'.repeat(80)],
])('takes the name %s with the key %s', async (name, key) => {
  const agent = await application.ask('agents.create', { name }, key);
  expect(agent).toMatchObject({ name, revision: 1 });
  // The last part leaves a slash at the end, so a neighbour whose name merely begins with "agents"
  // would not pass.
  expect(agent.directory.startsWith(join(application.directory, 'agents', '/'))).toBe(true);
  expect(await application.ask('agents.create', { name }, key)).toEqual(agent);

  const change = { agentId: agent.id, expectedRevision: 1 };
  expect(await application.ask('agents.delete', { ...change, confirm: true })).toMatchObject({ deleted: true });
  expect(await readdir(join(application.directory, 'agents'))).not.toContain(agent.directory.split('/').at(-1));
  // The key stays tied to the deleted agent, so repeating the request does not bring it back or
  // make a new one.
  expect(await application.refusal('agents.create', { name }, key)).toMatchObject({ code: 'AGENT_NOT_FOUND' });
});

it('shows the whole configuration in pages, and refuses to go on with another one', async () => {
  // Each emoji takes two units of a string's length, so the purpose has 800 and the two long
  // fields 3,800 together, which needs at least five pages of 800.
  const fields = { name: 'Long', purpose: '📊'.repeat(400), defaultTask: 'x'.repeat(3_000) };
  const { id: agentId } = await application.ask('agents.create', fields, 'long');
  const read = (offset: number) => application.ask('agents.inspect', { agentId, offset, expectedRevision: 1 });
  let text = '';
  for (let offset: number | null = 0; offset !== null; ) {
    const page: AgentTextPageSchema = await read(offset);
    expect(page.content.length).toBeLessThanOrEqual(800);
    text += page.content;
    offset = page.nextOffset;
  }
  // Parses only if no page lost, repeated or broke a character at its edge.
  expect(JSON.parse(text)).toMatchObject(fields);
  expect(text).toMatch(/"icon":null\}$/);

  await application.ask('agents.update', { agentId, expectedRevision: 1, patch: { new: true } });
  // The update made revision 2. Going on from 800 with revision 1 would join pages of two
  // configurations.
  expect(await application.refusal('agents.inspect', { agentId, offset: 800, expectedRevision: 1 })).toMatchObject({
    code: 'AGENT_CONFLICT',
  });
});

it('finds one of a thousand agents as fast as one of ten', async () => {
  /** The quickest of many requests: those between are slowed down by whatever else the computer does. */
  const quickest = async () => {
    let least = Number.POSITIVE_INFINITY;
    for (let count = 0; count < 21; count++) {
      const start = performance.now();
      await application.ask('agents.list', { offset: 3 });
      least = Math.min(least, performance.now() - start);
    }
    return least;
  };
  const few = await quickest();

  // Counted first, since earlier tests have left agents behind.
  const known = (await listAll()).length;
  await registerAgents(application, 1_000);
  expect((await listAll()).length).toBe(known + 1_000);
  // If the quickest took 2 ms before, it must now stay under 15 ms; the added 5 ms keep very small
  // times from failing by chance.
  expect(await quickest()).toBeLessThan(5 * few + 5); // reading the registry anew for each request would cost far more
});
