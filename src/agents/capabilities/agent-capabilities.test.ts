import { readFile, symlink, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { noConnections } from '../../connections/connections.fixture.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { CapabilityUpdateSchema } from '../../contracts/agents/capabilities.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import type { AgentStore } from '../store/agent-store.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { AgentCapabilities } from './agent-capabilities.js';

const executionId = '00000000-0000-4000-8000-000000000001';
const call = (callId: string, fields: Partial<ToolEvidenceSchema> = {}): ToolEvidenceSchema => ({
  callId,
  name: 'read',
  status: 'succeeded',
  startedAt: '',
  endedAt: '',
  ...fields,
});
const tools = [
  call('read'),
  call('listed', { name: 'ruruvevev', operation: 'output.list', operationSucceeded: true }),
  call('refused', { operation: 'output.read', operationSucceeded: false }),
  call('failed', { status: 'failed' }),
  call('running', { status: 'running' }),
  call('about itself', { operation: 'agents.capabilities.read', operationSucceeded: true }),
];
const account = { id: 'mail', connectorId: 'mail', label: '', auth: 'authorized', enabled: true, revision: 1 } as const;

let agents: AgentStore;
let agent: AgentRecordSchema;
let accounts: object[];
let capabilities: AgentCapabilities;
beforeEach(async () => {
  ({ agents } = await openTestWorkspace());
  const configuration = { name: 'Writer', purpose: 'Writes.', inputs: ['work/data.csv'], enabledConnectors: ['mail'] };
  agent = await agents.create(configuration, 'writer');
  accounts = [account];
  capabilities = new AgentCapabilities(agents, { ...noConnections, list: () => accounts as [] });
});

const statement = (changes: object = {}) =>
  CapabilityUpdateSchema.parse({
    agentId: agent.id,
    expectedRevision: 0,
    summary: ' Can compare reports. ',
    executionId,
    evidenceCallIds: ['read', 'listed', 'read'],
    ...changes,
  });
const statusNow = async () => (await capabilities.read(agent.id)).status;

test('what an agent says replaces what it was set up for, with its evidence', async () => {
  expect(await capabilities.read(agent.id)).toMatchObject({ revision: 0, summary: 'Writes.', status: 'configured' });
  const state = await capabilities.update(statement(), tools);
  expect(state).toMatchObject({
    revision: 1,
    summary: 'Can compare reports.',
    status: 'observed',
    evidence: [
      { executionId, callId: 'read', operation: 'read' },
      { executionId, callId: 'listed', operation: 'output.list' },
    ],
  });
  expect(await capabilities.read(agent.id)).toEqual(state);
  await expect(capabilities.update(statement(), tools)).rejects.toThrow('Capability state changed');
  const another = await capabilities.update(statement({ expectedRevision: 1 }), tools);
  expect(another.revision).toBe(2);
});

test.each([
  ['a call that was refused', { evidenceCallIds: ['read', 'refused'] }, 'must identify a successful'],
  ['a call that failed', { evidenceCallIds: ['failed'] }, 'must identify a successful'],
  ['a call that runs', { evidenceCallIds: ['running'] }, 'must identify a successful'],
  ['a call about abilities', { evidenceCallIds: ['about itself'] }, 'must identify a successful'],
  ['a call of another run', { evidenceCallIds: ['elsewhere'] }, 'must identify a successful'],
  ['a key', { limitations: `Needs ghp_${'a'.repeat(36)}` }, 'Do not publish credentials'],
  ['a key in two halves', { summary: 'Uses sk-abcdefgh', limitations: 'ijklmnop' }, 'Do not publish credentials'],
])('refuses %s, and nothing is saved', async (_, changes, told) => {
  await expect(capabilities.update(statement(changes), tools)).rejects.toThrow(told);
  expect(await statusNow()).toBe('configured');
});

test('a text is measured in characters and in bytes', () => {
  expect(() => statement({ summary: 'a'.repeat(901) })).toThrow('900');
  expect(() => statement({ summary: '報'.repeat(600) })).not.toThrow();
  expect(() => statement({ summary: '報'.repeat(601) })).toThrow('1800');
});

const instructions = () => join(agent.directory, 'AGENTS.md');
const input = () => join(agent.directory, 'work', 'data.csv');
test.each<[string, () => unknown]>([
  ['its settings change', () => agents.update({ agentId: agent.id, expectedRevision: 1, patch: { purpose: 'x' } })],
  ['its instructions are touched', () => utimes(instructions(), 1, 1.5)],
  ['an input appears', () => writeFile(input(), '')],
  ['an account has to sign in', () => (accounts = [{ ...account, auth: 'needs-login' }])],
  ['an account changes', () => (accounts = [{ ...account, revision: 2 }])],
])('a statement is stale as soon as %s', async (_, change) => {
  accounts.push({ ...account, id: 'wiki', connectorId: 'wiki' });
  await capabilities.update(statement(), tools);
  accounts = [account]; // the agent has nothing to do with the other one
  expect(await statusNow()).toBe('observed');
  await change();
  expect(await statusNow()).toBe('stale');
  expect((await capabilities.update(statement({ expectedRevision: 1 }), tools)).status).toBe('observed');
  expect(await statusNow()).toBe('observed');
});

test('what a linked input leads to may change, and a statement ends after seven days to the millisecond', async () => {
  await symlink('elsewhere.csv', input());
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await capabilities.update(statement(), tools);
  await writeFile(join(agent.directory, 'work', 'elsewhere.csv'), 'new');
  vi.advanceTimersByTime(7 * 86_400_000 - 1);
  expect(await statusNow()).toBe('observed');
  vi.advanceTimersByTime(1);
  expect(await statusNow()).toBe('stale');
});

test('a state that is damaged or from another agent is reported, not replaced', async () => {
  const path = join(agent.directory, '.ruravo', 'capability-state.json');
  const state = await capabilities.update(statement(), tools);
  for (const [text, told] of [
    [JSON.stringify({ ...state, agentId: 'reader' }), 'belongs to another Agent'],
    ['{', 'is not valid'],
    [JSON.stringify(state) + ' '.repeat(16_384), 'Expected a regular resource file'],
  ] as const) {
    await writeFile(path, text);
    await expect(capabilities.read(agent.id)).rejects.toThrow(told);
    await expect(capabilities.update(statement({ expectedRevision: 1 }), tools)).rejects.toThrow(told);
    expect(await readFile(path, 'utf8')).toBe(text);
  }
});
