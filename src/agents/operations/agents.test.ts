import { rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { wholeText } from '../../../tests/kit/whole-text.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import { openTestHost, profile } from '../../host/host.fixture.js';

let host: Awaited<ReturnType<typeof openTestHost>>;
let agentId: string;
beforeEach(async () => {
  host = await openTestHost();
  agentId = await host.createAgent({ name: 'Report', defaultTask: 'Write.' });
});

const refused = (code: string, detail = '') => ({ error: { code, message: expect.stringContaining(detail) } });
const seen = (expectedRevision = 1) => ({ agentId, expectedRevision });
/** The agent's record, which takes several pages when it is long. */
const record = async (): Promise<{ directory: string; connectionSources?: unknown }> =>
  JSON.parse(await wholeText((offset) => host.data('agents.inspect', { agentId, offset })));

test('tells what keeps an agent from running', async () => {
  const gone = { ...profile, provider: 'anthropic', model: 'gone' };
  await host.data('settings.update', { modelProfiles: { high: profile, medium: profile, low: gone } });
  const blockersAfter = async (patch: object, revision: number) => {
    await host.data('agents.update', { ...seen(revision), patch });
    const { blockers } = await host.data('agents.state', { agentId });
    return blockers.map(({ code }: { code: string }) => code);
  };
  expect(await host.data('agents.state', { agentId })).toMatchObject({
    revision: 1,
    tier: 'medium',
    modelKnown: true,
    ready: true,
    canActivate: true,
    blockers: [],
  });
  expect(await blockersAfter({ tier: 'low', inputs: ['none'] }, 1)).toEqual([
    'PROVIDER_CREDENTIAL_MISSING',
    'MODEL_UNAVAILABLE',
  ]);
  expect(await blockersAfter({ tier: 'high', defaultTask: ' ' }, 2)).toEqual([]);
  expect(await host.data('agents.state', { agentId })).toMatchObject({
    ready: true,
    canActivate: false,
    resourceIssues: [{ id: 'inputs.0', resource: 'none' }],
  });
  await host.data('agents.archive', { ...seen(3), archived: true });
  await rm(join((await record()).directory, 'AGENTS.md'));
  expect(await blockersAfter({ new: true }, 4)).toEqual(['AGENT_INVALID', 'AGENT_CONFLICT']);
});

test('the user can write "~" for their own folder', async () => {
  await host.data('agents.update', { ...seen(), patch: { inputs: ['~'] } });
  expect(await record()).toMatchObject({ inputs: [homedir()] });
});

test('an agent that codes is ready while its project is there', async () => {
  const stateIn = async (projectDirectory: string) => {
    const id = await host.createAgent({ name: basename(projectDirectory), coding: { projectDirectory } });
    return host.data('agents.state', { agentId: id });
  };
  expect(await stateIn(host.directory)).toMatchObject({ ready: true, blockers: [] });
  expect(await stateIn(join(host.directory, 'gone'))).toMatchObject({
    ready: false,
    blockers: [{ code: 'AGENT_INVALID', field: 'coding' }],
  });
});

test('a running agent is not archived, holds its workspace, and is stopped when it is deleted', async () => {
  const { ask, data } = host;
  const target = { id: agentId, name: 'Report', kind: 'agent' };
  const { id: executionId } = await data('execution.start', { target, intent: 'activation' });
  const worker = await host.started();
  expect(await data('agents.state', { agentId })).toMatchObject({ activeExecutionId: executionId, canActivate: false });
  expect(await ask('agents.archive', { ...seen(), archived: true })).toMatchObject(
    refused('EXECUTION_BUSY', 'Finish or stop'),
  );
  expect(await ask('settings.update', { workspaceDirectory: join(host.directory, 'lab') })).toMatchObject(
    refused('EXECUTION_BUSY', 'Stop active work before switching workspace.'),
  );
  expect(await ask('settings.update', { workspaceName: 'Lab' })).toMatchObject({ ok: true });

  expect(await ask('agents.delete', { ...seen(2), confirm: true })).toMatchObject(refused('AGENT_CONFLICT'));
  expect(await data('execution.status')).toMatchObject({ status: 'running' });
  const deletions = Promise.all([1, 2].map(() => ask('agents.delete', { ...seen(), confirm: true })));
  await vi.waitFor(() => expect(worker.heard.at(-1)).toMatchObject({ type: 'abort' }));
  worker.exit();
  expect(await deletions).toMatchObject([{ ok: true }, refused('AGENT_CONFLICT', 'Deletion is already in progress.')]);
  const told = host.desktop.window('main').heard('onAgentStateChanged');
  expect(told.at(-1)).toEqual({ workspaceDirectory: null, agentId, kind: 'deleted' });
});

test('while an agent is put away, nobody else puts it away, and the windows are told', async () => {
  const { ask } = host;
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
  const told = host.desktop.window('main').heard('onAgentStateChanged');
  expect(told.at(-1)).toEqual({ workspaceDirectory: null, agentId, kind: 'changed' });
  expect(await ask('agents.archive', { ...seen(2), archived: false })).toMatchObject({ data: { archived: false } });
});

test('a running agent leaves system agents alone, and what it changes remembers its sources', async () => {
  const { ask, directory: folder } = host;
  const connectionSources = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];
  const agent = runningAgent({ agentId, workspace: folder, root: folder, connectionSources });
  const patch = { new: true };
  const system = { agentId: 'dar-idovad', expectedRevision: 1, patch };
  expect(await ask('agents.update', system, { agent })).toMatchObject(refused('AGENT_PROTECTED', 'direct user action'));
  expect(await ask('agents.update', system)).toMatchObject({ ok: true });
  expect(await ask('agents.update', { ...seen(), patch }, { agent })).toMatchObject({ ok: true });
  expect(await record()).toMatchObject({ connectionSources });
});
