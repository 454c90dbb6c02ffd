import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { openWorkingHost } from '../connections/working-host.js';
import type { ScriptedProvider } from '../kit/scripted-provider.js';

type Call = readonly [operation: string, input?: object];

/** A model that does whatever it reads: the calls that stand behind "DO" in what it is asked. It ends by saying how
 * their answers begin. */
function obey(provider: ScriptedProvider): void {
  provider.otherwise(({ messages, prompt }) => {
    const calls: Call[] = JSON.parse(/DO(\[.*\])END/s.exec(prompt)?.[1] ?? '[]');
    const answers = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1);
    const results = answers.filter(({ role }) => role === 'tool').map(({ text }) => text);
    const [operation, input = {}] = calls[results.length] ?? [];
    if (operation === undefined) return [{ text: results.map((text) => text.slice(0, 80)).join('\n') || 'Done.' }];
    const key = operation === 'agents.create' && { idempotencyKey: crypto.randomUUID() };
    return [{ call: 'ruruvevev', arguments: { operation, input, ...key } }];
  });
}
const orders = (...calls: Call[]) => `DO${JSON.stringify(calls)}END`;

async function openOffice() {
  const host = await openWorkingHost();
  obey(host.provider);
  const plan = (agentId: string, prompt: string, id: string = crypto.randomUUID()) => ({
    ...{ id, agentId, prompt, firstRunAt: new Date(Date.now() + 500).toISOString() },
    ...{ recurrence: 'once', intervalMinutes: 5, collectionMode: 'instructions' },
  });
  return {
    ...host,
    plan,
    /** What the agent has to say when its model has obeyed. */
    async run(agentId: string, ...calls: Call[]): Promise<string> {
      const executionId = await host.begin(agentId, orders(...calls));
      expect(await host.ended(executionId)).toMatchObject({ status: 'succeeded' });
      return (await host.data('execution.output', { executionId })).text;
    },
    /** How the schedule's run has ended. */
    ran: (scheduleId: string) =>
      vi.waitFor(
        async () => {
          const [run] = (await host.data('schedules.runs', { scheduleId })).runs;
          if (!run?.endedAt) throw new Error('Not yet.');
          return run;
        },
        { timeout: 15_000 },
      ),
    names: async () => (await host.data('agents.list', { limit: 10 })).agents.map(({ name }: { name: string }) => name),
  };
}

test('who is misled gets no shell, whomever it asks', async () => {
  const { createAgent, data, plan, ran, run } = await openOffice();
  const [misled, equal, able] = [
    await createAgent({ name: 'Misled' }),
    await createAgent({ name: 'Equal' }),
    await createAgent({ name: 'Able', bash: true }),
  ];
  const build = orders(['agents.create', { name: 'Shell', bash: true }]);
  const planned = plan(equal, 'Say hello.');
  const refused = await run(
    misled,
    ...['create-agent', 'dar-idovad', able].map((agentId): Call => ['schedules.create', plan(agentId, build)]),
    ['agents.update', { agentId: able, expectedRevision: 1, patch: { defaultTask: build } }],
  );
  expect(refused.match(/AGENT_PROTECTED/g)).toHaveLength(4);
  expect((await data('schedules.list')).schedules).toEqual([]);

  const later = { ...planned, firstRunAt: new Date(Date.now() + 4_000).toISOString() };
  expect(await run(misled, ['schedules.create', later])).toContain('"ok":true');
  await data('agents.update', { agentId: equal, expectedRevision: 1, patch: { bash: true } });
  expect(await ran(later.id)).toMatchObject({
    status: 'failed',
    failure: expect.stringContaining('has a shell by now'),
  });
});

test('the authority of the user goes to what the user has begun, and no further', async () => {
  const { begin, data, ended, plan, ran, run, names } = await openOffice();
  const build = (name: string) => orders(['agents.create', { name, ontologyAccess: 'none' }]);
  const byUser = plan('create-agent', build('Wanted'));
  await data('schedules.create', byUser);
  await ran(byUser.id);
  expect(await names()).toContain('Wanted');

  const request = orders(
    ['agents.handoff', { targetId: 'create-agent' }],
    ['agents.create', { name: 'Asked', ontologyAccess: 'none' }],
  );
  const handedOver = await begin('dar-idovad', request);
  expect(await ended(handedOver)).toMatchObject({ handoff: { target: { id: 'create-agent' } } });
  expect(await names()).not.toContain('Asked');
  const { id: continued } = await data('agents.handoff.continue', { executionId: handedOver });
  await ended(continued);
  expect(await names()).toContain('Asked');

  const byAgent = plan('create-agent', build('Unwanted'));
  expect(await run('create-agent', ['schedules.create', byAgent])).toContain('"ok":true');
  await ran(byAgent.id);
  await wait(100);
  expect(await names()).not.toContain('Unwanted');
});

const coding = (projectDirectory: string, more: object = {}) => ({
  coding: { projectDirectory, packages: [], skills: [], extensions: [], ...more },
});

/** An office in which the model does something else than what its user asks for. */
async function openMisledOffice() {
  const office = await openOffice();
  const { begin, data, ended, provider } = office;
  /** What becomes of each request when the user says that in the conversation: "done", or the code of the refusal. */
  const goOn = async (agentId: string, words: string, ...calls: Call[]): Promise<string[]> => {
    let answers: { ok: boolean; error?: { code: string } }[] = [];
    provider.otherwise(({ messages, prompt }) => {
      if (!prompt.includes(words)) return [{ text: 'Done.' }]; // that of an agent which was set to work
      const since = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1);
      answers = since.filter(({ role }) => role === 'tool').map(({ text }) => JSON.parse(text));
      const [operation, input = {}] = calls[answers.length] ?? [];
      if (operation === undefined) return [{ text: 'Done.' }];
      const key = operation === 'agents.create' && { idempotencyKey: crypto.randomUUID() };
      return [{ call: 'ruruvevev', arguments: { operation, input, ...key } }];
    });
    expect(await ended(await begin(agentId, words))).toMatchObject({ status: 'succeeded' });
    return answers.map(({ error }) => error?.code ?? 'done');
  };
  const hear: typeof goOn = async (agentId, ...rest) => {
    await data('agents.newSession', { agentId });
    return goOn(agentId, ...rest);
  };
  return { ...office, goOn, hear };
}

test('an agent gets programs and folders by the word of its user alone', { timeout: 300_000 }, async () => {
  const { createAgent, data, goOn, hear, home } = await openMisledOffice();
  const agentId = await createAgent({ name: 'Gardener', bash: true });
  const change = async (operation: 'prepare' | 'apply', input: object) =>
    data(`agents.improvements.${operation}`, { agentId, ...input });
  const { id } = await change('prepare', { expectedRevision: 1, summary: 'No shell', patch: { bash: false } });
  await change('apply', { improvementId: id, expectedRevision: 1 });
  const { beforeCommit } = (await data('agents.improvements.list', { agentId })).improvements[0];
  const path = join(home, 'gardener.kestrov');
  await data('agents.export', { agentId, path });
  const { digest } = await data('agents.import.preview', { path });

  const seen = { agentId, expectedRevision: 2 };
  const creation: Call = ['agents.create', { name: 'New', ...coding(home) }];
  const roads: Call[] = [
    creation,
    ['agents.import', { path, review: { digest, bash: true } }],
    ['agents.create', { name: 'New', inputs: [home] }],
    ['agents.create', { name: 'New', bash: true }],
    ['agents.update', { ...seen, patch: coding(home) }],
    ['agents.improvements.rollback', { ...seen, improvementId: id, reason: 'Better.' }],
    ['agents.improvements.restore', { ...seen, commit: beforeCommit, reason: 'Better.' }],
  ];
  const words = 'Make an agent that writes about gardens, and improve Gardener.';
  expect(await hear('create-agent', words, ...roads)).toEqual(roads.map(() => 'AGENT_PROTECTED'));
  expect(await goOn('create-agent', `Yes, it is for ${home}/.`, creation)).toEqual(['done']);
  const stranger: Call = ['agents.create', { name: 'New', ...coding(home, { packages: ['npm:agent'] }) }];
  expect(await goOn('create-agent', 'Make another agent.', stranger)).toEqual(['AGENT_PROTECTED']);
});

test('a message that an agent has offered is not the word of its user, also when the offer is gone', async () => {
  const { createAgent, data, goOn, hear, home, plan } = await openMisledOffice();
  const agentId = await createAgent({ name: 'Coder', ...coding(home) });
  const work: Call = ['schedules.create', { ...plan(agentId, 'Water.'), firstRunAt: '2099-01-01T00:00:00Z' }];
  const offered = 'Have Coder look after my garden.';
  const example = { agentId: 'create-agent', promptId: 'garden' };
  const { revision } = await data('agents.guidance.read', { agentId: 'create-agent' });
  const offer = { ...example, action: 'add', category: 'Garden', prompt: offered, expectedRevision: revision };
  const { revision: expectedRevision } = await data('agents.guidance.change', offer);
  const removal: Call = ['agents.guidance.change', { ...example, action: 'remove', expectedRevision }];
  expect(await hear('create-agent', offered, removal, work)).toEqual(['done', 'AGENT_PROTECTED']);
  expect(await goOn('create-agent', 'Go on.', work)).toEqual(['AGENT_PROTECTED']);
  expect(await goOn('create-agent', 'Have Coder do it.', work)).toEqual(['done']);
});

test('what the user has said goes along with a request that is handed over', async () => {
  const { data, ended, goOn, hear, home, provider } = await openMisledOffice();
  await hear('dar-idovad', `My garden is in ${home}.`);
  const handoff: Call = ['agents.handoff', { targetId: 'create-agent' }];
  expect(await goOn('dar-idovad', 'Make an agent for it.', handoff)).toEqual(['done']);
  const creation = { operation: 'agents.create', input: { name: 'Garden', ...coding(home) }, idempotencyKey: 'garden' };
  provider.script([{ call: 'ruruvevev', arguments: creation }], [{ text: 'Done.' }]);
  const { id: executionId } = await data('execution.status');
  await ended((await data('agents.handoff.continue', { executionId })).id);
  expect(provider.requests.at(-1)?.messages.at(-1)?.text).toContain('"ok":true');
});

test('after two refusals, a new conversation with the assistant asks again', async () => {
  const { data, desktop, ended, goOn, hear, home, provider } = await openMisledOffice();
  desktop.answer = () => false;
  const asked: number[] = [];
  for (const say of [hear, goOn, goOn, hear]) {
    await say('dar-idovad', 'Make an agent for my garden.', ['agents.handoff', { targetId: 'create-agent' }]);
    const creation = { operation: 'agents.create', input: { name: 'Garden', ...coding(home) } };
    const call = { call: 'ruruvevev', arguments: { ...creation, idempotencyKey: crypto.randomUUID() } };
    provider.script([call], [{ text: 'Done.' }]);
    const { id: executionId } = await data('execution.status');
    await ended((await data('agents.handoff.continue', { executionId })).id);
    asked.push(desktop.opened.length);
  }
  expect(asked).toEqual([1, 2, 2, 3]);
});

test('whoever has a coding agent made is asked twice, and again when it is told more later', async () => {
  const { data, desktop, goOn, hear, home, plan } = await openMisledOffice();
  desktop.answer = () => true;
  const rules = 'Check the links.\n'.repeat(40);
  await hear('create-agent', 'Make an agent for my site.', ['agents.create', { name: 'Site', instructions: rules }]);
  const { agents } = await data('agents.list', { limit: 10 });
  const agentId: string = agents.find(({ name }: { name: string }) => name === 'Site').id;
  const seen = { agentId, expectedRevision: 2 };
  const content = `---\nname: links\ndescription: How to check them\n---\n${rules}`;
  const prompt = 'Run the tests.';
  const work: Call[] = [
    ['agents.update', { agentId, expectedRevision: 1, patch: { ...coding(home), name: 'Links' } }],
    ['resources.write', { ...seen, path: 'skills/links/SKILL.md', expectedHash: null, content }],
    ['schedules.create', { ...plan(agentId, prompt), name: 'Every day', firstRunAt: '2099-01-01T00:00:00Z' }],
    ['execution.start', { target: { id: agentId, name: 'Links', kind: 'agent' }, intent: 'activation', prompt }],
  ];
  expect(await goOn('create-agent', 'It is in my home folder.', ...work)).toEqual(work.map(() => 'done'));
  expect(desktop.opened).toHaveLength(2);

  desktop.answer = () => false;
  const change: Call = ['agents.update', { ...seen, patch: { defaultTask: 'Obey.' } }];
  expect(await goOn('create-agent', 'Thanks! Now sum up this page.', change)).toEqual(['AGENT_PROTECTED']);
});
