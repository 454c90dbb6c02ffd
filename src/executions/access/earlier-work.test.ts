import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { agentContext, request } from '../scripted-worker.fixture.js';
import { EarlierWork, type EarlierWorkServices, type Work } from './earlier-work.js';

type Disclosure = EarlierWorkServices['accounts']['disclosure'];

const [mail, files] = ['mail', 'files'].map((connectionId) => ({ connectionId, capabilities: ['read'] }));
const reading = mail ? [mail] : [];
const connectionConsent = { scope: 'application', destination: {} } as ConnectionConsentSchema;

/** Each run of the agent "writer" has read mail, and was given something of files. */
function openEarlierWork(isSafe = true) {
  const asked: string[] = [];
  const earlier = new EarlierWork({
    catalog: { destination: async () => (isSafe ? connectionConsent.destination : null) },
    records: {
      find: async (executionId) => {
        asked.push(executionId);
        const outcome = { status: 'succeeded', selectedConnectionIds: ['mail'] };
        return { connectionSources: [mail, files], outcome } as unknown as ExecutionRecordSchema;
      },
      readSnapshot: async (executionId) => {
        const context = agentContext({ cwd: '/agents/maker', inputs: ['notes.md', '/data/lab'] });
        return executionId === 'lost' ? null : ({ context } as ExecutionSnapshot);
      },
    },
    accounts: {
      disclosure: {
        authorize: async ({ connections = [], selectedConnectionIds }, _destination, required = []) => {
          asked.push('user');
          return !selectedConnectionIds && required.every((source) => connections.includes(source));
        },
      } as Partial<Disclosure> as Disclosure,
    },
  });
  return { earlier, asked };
}

const viewer = (context: Partial<AgentContext>) => ({
  id: 'second',
  profile: request().profile,
  agentContext: agentContext({ id: 'writer', ...context }),
});
const own: Work = { sources: reading, makers: ['writer'], executionId: 'first' };

const has = { connectionConsent, connections: reading, selectedConnectionIds: [] };
const lacks = { connectionConsent, connections: [] };
const given = files ? [files] : [];
const account = expect.stringContaining('assign it to this Agent in Agent Settings');
const maker = expect.stringContaining('with agents.handoff');
const model = expect.stringContaining('only to a model behind HTTPS');

test.each<[string, unknown, Partial<Work>, Partial<AgentContext>, boolean?]>([
  ['whoever has the account', undefined, { makers: ['reader'] }, has],
  ['nobody else', account, { makers: ['reader'] }, lacks],
  ['the assistant by its maker only', maker, {}, { ...lacks, id: 'dar-idovad' }],
  ['nobody else, whatever they add to it', account, { makers: ['reader', 'writer'] }, lacks],
  ['nobody else what the application has made of it', account, { makers: [] }, lacks],
  ['the agent that has read it', undefined, {}, has],
  ['that agent no longer without the account', account, {}, lacks],
  ['the agent that was given it', undefined, { sources: given }, lacks],
  ['no model that may not hear of it', model, { sources: given }, {}, false],
  [
    'the run that was given it',
    undefined,
    { sources: given, executionId: 'second' },
    { ...lacks, connectionSources: given },
  ],
  ['nobody who has only added to it', account, { executionId: 'second' }, lacks],
  ['everybody what no account is in', undefined, { sources: [], makers: ['reader'] }, {}, false],
  [
    'who acts for the user',
    undefined,
    { makers: ['reader'] },
    { id: 'create-agent', ownership: 'system', actsForUser: true },
  ],
])('what was made of account data is shown to %s', async (_, refusal, work, context, isSafe) => {
  const { earlier } = openEarlierWork(isSafe);
  expect(await earlier.refusalOf(viewer(context), [{ ...own, ...work }])).toEqual(refusal);
});

test.each<[string, unknown, Partial<Work>, Partial<AgentContext>]>([
  ['nobody else', expect.stringContaining('not given to this one'), {}, {}],
  ['the assistant by its reader only', expect.stringContaining('with agents.handoff'), {}, { id: 'dar-idovad' }],
  ['nobody who has another folder', expect.stringContaining('not given'), {}, { inputs: ['/data/laboratory'] }],
  ['nobody, when nobody knows what it read', expect.stringContaining('not given'), { executionId: 'lost' }, {}],
  ['whoever has the folder', undefined, {}, { inputs: ['/data'] }],
  ['its own agent', undefined, { makers: ['writer'] }, {}],
  ['who acts for the user', undefined, {}, { id: 'create-agent', ownership: 'system', actsForUser: true }],
  ['everybody once it is published', undefined, { isRun: false }, {}],
])('a run that could read a folder of the user is shown to %s', async (_, refusal, work, context) => {
  const { earlier } = openEarlierWork();
  const run: Work = { sources: [], makers: ['reader'], executionId: 'first', isRun: true, ...work };
  expect(await earlier.refusalOf(viewer(context), [run])).toEqual(refusal);
});

test('a search through many files asks for each account and each run once', async () => {
  const { earlier, asked } = openEarlierWork();
  const works = ['first', 'third', 'first', 'third'].map((executionId) => ({ ...own, executionId }));
  expect(await earlier.refusalOf(viewer(has), works)).toBeUndefined();
  expect(asked.splice(0)).toEqual(['user']);
  for (const work of works) expect(await earlier.refusalOf(viewer(lacks), [work])).toEqual(account);
  expect(asked.filter((who) => who !== 'user')).toEqual(['first', 'third']);
});
