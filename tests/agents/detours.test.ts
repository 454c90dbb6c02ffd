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

test('who is misled gets no shell, whomever it asks', { timeout: 60_000 }, async () => {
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

test('the authority of the user goes to what the user has begun, and no further', { timeout: 60_000 }, async () => {
  const { begin, data, ended, plan, ran, run, names } = await openOffice();
  const build = (name: string) => orders(['agents.create', { name, bash: true }]);
  const byUser = plan('create-agent', build('Wanted'));
  await data('schedules.create', byUser);
  await ran(byUser.id);
  expect(await names()).toContain('Wanted');

  const request = orders(
    ['agents.handoff', { targetId: 'create-agent' }],
    ['agents.create', { name: 'Asked', bash: true }],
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
