import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeModelsFile } from '../../../tests/kit/scripted-provider-models.js';
import { TestSecretStorage } from '../../../tests/kit/secret-storage.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import type { OperationId } from '../../contracts/catalogue.js';
import type { Envelope } from '../../contracts/failure.js';
import { providerSources } from '../../contracts/models/provider.js';
import { piPaths } from '../../contracts/paths.js';
import { request, scriptedRuntime } from '../../executions/scripted-worker.fixture.js';
import { createOperations } from '../../host/composition.js';
import { openProviders } from '../../models/providers.js';
import { SettingsStore } from '../../settings/settings-store.js';
import { AgentStore } from '../agent-store.js';

let folder: string;
let runtime: ReturnType<typeof scriptedRuntime>['runtime'];
let worker: ReturnType<typeof scriptedRuntime>['worker'];
let agents: AgentStore;
let agentId: string;
let ask: (operation: OperationId, input?: unknown, asking?: AgentRequestContext) => Promise<Envelope>;
const publishAgentState = vi.fn();

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'operations-'));
  for (const { reference } of providerSources) vi.stubEnv(reference, '');
  vi.stubEnv('OPENAI_API_KEY', 'sk-secret');
  await writeModelsFile(piPaths(folder).agentDir, 'https://models.test/v1', [{ id: 'lab' }]);
  const store = new SettingsStore(join(folder, 'settings.json'));
  const profile = { provider: 'openai', model: 'lab', thinkingLevel: 'off' } as const;
  await store.update({
    modelProfiles: { high: profile, medium: profile, low: { ...profile, provider: 'anthropic', model: 'gone' } },
  });
  agents = new AgentStore(() => store.workspace());
  await agents.bootstrap();
  agentId = (await agents.create({ name: 'Report', defaultTask: 'Write.' }, 'report')).id;
  ({ runtime, worker } = scriptedRuntime());
  publishAgentState.mockReset();
  const providers = await openProviders(folder, new TestSecretStorage(), async () => {});
  const { invoke } = createOperations({
    store,
    status: { version: '1', platform: 'linux', arch: 'x64', runtime: 'pi-sdk' },
    agents,
    ...providers,
    runtime,
    runtimeVersion: '1.4.0',
    publishAgentState,
  });
  ask = async (operation, input, asking) => (await invoke({ operation, input }, undefined, asking)).envelope;
});
afterEach(async () => {
  runtime.dispose();
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

const refused = (code: string, detail = '') => ({ error: { code, message: expect.stringContaining(detail) } });
const seen = (expectedRevision = 1) => ({ agentId, expectedRevision });
const run = () => runtime.start(request({ target: { id: agentId, name: 'Report', kind: 'agent' } }));

test('tells what keeps an agent from running', async () => {
  const blockersAfter = async (patch: object, revision: number) => {
    await agents.update({ ...seen(revision), patch });
    const { data } = (await ask('agents.state', { agentId })) as { data: { blockers: { code: string }[] } };
    return data.blockers.map(({ code }) => code);
  };
  expect(await ask('agents.state', { agentId })).toMatchObject({
    data: { revision: 1, tier: 'medium', modelKnown: true, ready: true, canActivate: true, blockers: [] },
  });
  expect(await blockersAfter({ tier: 'low', inputs: ['none'] }, 1)).toEqual([
    'PROVIDER_CREDENTIAL_MISSING',
    'MODEL_UNAVAILABLE',
  ]);
  expect(await blockersAfter({ tier: 'high', defaultTask: ' ' }, 2)).toEqual([]);
  expect(await ask('agents.state', { agentId })).toMatchObject({
    data: { ready: true, canActivate: false, resourceIssues: [{ id: 'inputs.0', resource: 'none' }] },
  });
  await ask('agents.archive', { ...seen(3), archived: true });
  await rm(join((await agents.get(agentId)).directory, 'AGENTS.md'));
  expect(await blockersAfter({ new: true }, 4)).toEqual(['AGENT_INVALID', 'AGENT_CONFLICT']);
});

test('a running agent is not archived, holds its workspace, and is stopped when it is deleted', async () => {
  const { id: executionId } = run();
  expect(await ask('agents.state', { agentId })).toMatchObject({
    data: { activeExecutionId: executionId, canActivate: false },
  });
  expect(await ask('agents.archive', { ...seen(), archived: true })).toMatchObject(
    refused('EXECUTION_BUSY', 'Finish or stop'),
  );
  expect(await ask('settings.update', { workspaceDirectory: join(folder, 'lab') })).toMatchObject(
    refused('EXECUTION_BUSY', 'Stop active work before switching workspace.'),
  );
  expect(await ask('settings.update', { workspaceName: 'Lab' })).toMatchObject({ ok: true });

  expect(await ask('agents.delete', { ...seen(2), confirm: true })).toMatchObject(refused('AGENT_CONFLICT'));
  expect(runtime.isBusy(agentId)).toBe(true);
  const deletions = Promise.all([1, 2].map(() => ask('agents.delete', { ...seen(), confirm: true })));
  await vi.waitFor(() => expect(worker().heard.at(-1)).toMatchObject({ type: 'abort' }));
  worker().exit();
  expect(await deletions).toMatchObject([{ ok: true }, refused('AGENT_CONFLICT', 'Deletion is already in progress.')]);
  expect(runtime.isBusy()).toBe(false);
  expect(publishAgentState).toHaveBeenCalledExactlyOnceWith({ workspaceDirectory: null, agentId, kind: 'deleted' });
});

test('while an agent is put away, nobody else puts it away', async () => {
  const replies = await Promise.all([
    ask('agents.archive', { ...seen(), archived: true }),
    ask('agents.archive', { ...seen(), archived: false }),
    ask('agents.delete', { ...seen(), confirm: true }),
  ]);
  expect(replies).toMatchObject([
    { data: { revision: 2, archived: true } },
    refused('EXECUTION_BUSY'),
    refused('EXECUTION_BUSY', 'Agent activation is being prepared.'),
  ]);
  expect(await ask('agents.archive', { ...seen(2), archived: false })).toMatchObject({ data: { archived: false } });
});

test('a running agent leaves system agents alone, and what it changes remembers its sources', async () => {
  const connectionSources = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];
  const asking = { agentId, executionId: 'run', workspace: folder, root: folder, connectionSources };
  const patch = { new: true };
  const system = { agentId: 'dar-idovad', expectedRevision: 1, patch };
  expect(await ask('agents.update', system, asking)).toMatchObject(refused('AGENT_PROTECTED', 'direct user action'));
  expect(await ask('agents.update', system)).toMatchObject({ ok: true });
  expect(await ask('agents.update', { ...seen(), patch }, asking)).toMatchObject({ ok: true });
  expect(await agents.get(agentId)).toMatchObject({ connectionSources });
});
