import { expect, test } from 'vitest';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ConnectionConsentSchema } from '../contracts/connections/consent.js';
import type { ExecutionRecordSchema } from '../contracts/executions/execution-record.js';
import { EarlierWork, type EarlierWorkServices, type Work } from './earlier-work.js';
import { agentContext, request } from './scripted-worker.fixture.js';

type Disclosure = EarlierWorkServices['accounts']['disclosure'];

const [mail, files] = ['mail', 'files'].map((connectionId) => ({ connectionId, capabilities: ['read'] }));
const reading = mail ? [mail] : [];
const connectionConsent = { scope: 'application', destination: {} } as ConnectionConsentSchema;

/** The run "first" of the agent "writer" has read mail, and was given something of files. */
function judge(work: Partial<Work>, context: Partial<AgentContext>, isSafe = true) {
  const earlier = new EarlierWork({
    catalog: { destination: async () => (isSafe ? connectionConsent.destination : null) },
    records: {
      find: async () =>
        ({
          connectionSources: [mail, files],
          outcome: { selectedConnectionIds: ['mail'] },
        }) as unknown as ExecutionRecordSchema,
    },
    accounts: {
      disclosure: {
        authorize: async ({ connections = [], selectedConnectionIds }, _destination, required = []) =>
          !selectedConnectionIds && required.every((source) => connections.includes(source)),
      } as Partial<Disclosure> as Disclosure,
    },
  });
  const viewer = { id: 'second', profile: request().profile, agentContext: agentContext({ id: 'writer', ...context }) };
  return earlier.refusalOf(viewer, { sources: reading, makers: ['writer'], executionId: 'first', ...work });
}

const has = { connectionConsent, connections: reading, selectedConnectionIds: [] };
const lacks = { connectionConsent, connections: [] };
const given = files ? [files] : [];
const account = expect.stringContaining('assign it to this Agent in Agent Settings');
const model = expect.stringContaining('only to a model behind HTTPS');

test.each<[string, unknown, Partial<Work>, Partial<AgentContext>, boolean?]>([
  ['whoever has the account', undefined, { makers: ['reader'] }, has],
  ['nobody else', account, { makers: ['reader'] }, lacks],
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
  ['who acts for the user', undefined, { makers: ['reader'] }, { id: 'create-agent', ownership: 'system' }],
])('what was made of account data is shown to %s', async (_, refusal, work, context, isSafe) => {
  expect(await judge(work, context, isSafe)).toEqual(refusal);
});
