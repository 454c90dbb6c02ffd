import { noAccounts } from '../../connections/connected-accounts.fixture.js';
import { noVopra } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import type { Envelope } from '../../contracts/failure.js';
import { registry } from '../../contracts/families.js';
import { Refusal } from '../../contracts/operation.js';
import type { ScheduleSchema } from '../../contracts/schedules/schedule.js';
import { EarlierWork } from '../../executions/access/earlier-work.js';
import { Execution } from '../../executions/execution.js';
import { agentContext, request } from '../../executions/scripted-worker.fixture.js';
import type { AgentInvokerServices } from './asking.js';
import { Consent } from './consent.js';
import { agentOperationInvoker } from './invoker.js';

export const mailAccount = '00000000-0000-4000-8000-000000000001';
export const databaseAccount = '00000000-0000-4000-8000-000000000002';

const system = ['dar-idovad', 'create-agent'];
const agents = [...system, 'writer', 'reader'].map(
  (id) =>
    ({
      ...{
        id,
        name: id,
        defaultTask: '',
        directory: `/agents/${id}`,
        ownership: system.includes(id) ? 'system' : 'user',
      },
      inputs: [] as string[],
      enabledConnectors: id === 'reader' ? ['standard-mail'] : [],
    }) as AgentRecordSchema,
);
const account = { label: '', auth: 'authorized', enabled: true, revision: 1 } as const;
const unexpected = (): never => {
  throw new Error('Nobody should ask for this.');
};

export const noRecords = {
  async find(): Promise<never> {
    throw new Refusal('AGENT_NOT_FOUND', 'No run has left anything.');
  },
  list: async () => ({ executions: [], nextOffset: null, complete: true, incomplete: 0 }),
  readSnapshot: async () => null,
};

/** What of the run a test changes; `as` names the agent that runs. */
export interface TestRun extends Partial<AgentContext> {
  as?: string;
  prompt?: string;
  isHandedOver?: boolean;
  /** What the user says while it runs. */
  added?: string;
}
export type TestRequest = [operation: string, input?: Record<string, unknown>];

/** Asks as a running agent does. What gets through to the application is noted in `passed` and answered "done". */
export function createTestInvoker(changes: Partial<AgentInvokerServices> = {}) {
  const passed: { operation: string; input: unknown; agent: AgentRequestContext | undefined }[] = [];
  const invoker = agentOperationInvoker({
    async invoke(sent, _signal, agent) {
      passed.push({ ...(sent as { operation: string; input: unknown }), agent });
      return { envelope: { ok: true, data: 'done' }, text: '' };
    },
    registry,
    agents: {
      get: async (id) => agents.find((agent) => agent.id === id) ?? unexpected(),
      list: async () => agents,
      recordResourceSources: unexpected,
    },
    connections: {
      applicationBindings: () => [{ connectionId: mailAccount, capabilities: ['mail.read'] }],
      connectors: () => [],
      list: () => [
        { ...account, id: mailAccount, connectorId: 'standard-mail' },
        { ...account, id: databaseAccount, connectorId: 'sql-sqlite' },
      ],
    },
    guidance: { read: async (agentId) => ({ agentId, groups: [], revision: '', quickPromptIds: [] }) },
    library: { inspect: async () => ({ latest: { name: 'Deploy' } }) as never },
    plugins: { inventory: async () => [] },
    improvements: {
      read: async () => ({ state: { config: {}, resources: new Map() } }) as never,
      settingsAfter: async () => ({}),
    },
    runtime: { status: unexpected, connectionContext: () => undefined },
    records: noRecords,
    vopra: noVopra,
    outputs: { connectionSources: async () => [], pathsOfAccounts: async () => [], published: async () => [] },
    ontology: { exists: async () => false, connectionSources: async () => [] },
    accounts: noAccounts,
    earlierWork: new EarlierWork({
      accounts: noAccounts,
      catalog: { destination: async () => null },
      records: noRecords,
    }),
    schedules: {
      hasRun: async (scheduleId) => scheduleId === 'running',
      ownersOf: async (scheduleId) => ({
        schedule: { agentId: scheduleId === 'running' ? 'writer' : scheduleId } as ScheduleSchema,
        administers: false,
        connectionSources: [],
      }),
      plannedFor: async () => [],
      connectionSources: async () => [],
    },
    traces: { add: async () => {}, among: async () => new Map(), during: (_place, _texts, _sources, write) => write() },
    consent: new Consent(undefined),
    policy: () => {},
    ...changes,
  });
  const ask = (
    [operation, input = {}]: TestRequest,
    { as = 'writer', prompt = 'Write.', isHandedOver, added, ...context }: TestRun = {},
    signal = new AbortController().signal,
  ): Promise<Envelope> => {
    const ownership = system.includes(as) ? 'system' : 'user';
    const run = new Execution(
      request({ prompt, target: { id: as, name: as, kind: 'agent' } }),
      agentContext({ id: as, ownership, ontologyAccess: 'read', actsForUser: true, ...context }),
      { workspaceDirectory: '/workspace', outputDirectory: '/workspace/output' },
    );
    if (added) {
      const input = { executionId: run.id, messageId: 'added', mode: 'steer', text: added } as const;
      run.messages.set(input.messageId, { input, receipt: { ...input, status: 'delivered' } });
    }
    if (isHandedOver) run.handoff = { target: { id: 'writer', name: 'Writer', kind: 'agent' }, prompt };
    const sent = operation === 'execution.cancel' && !input.executionId ? { executionId: run.id } : input;
    return invoker({ operation, input: sent }, run, 'call', signal);
  };
  return { ask, passed };
}
