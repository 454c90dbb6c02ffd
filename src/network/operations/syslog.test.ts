import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { noVopra } from '../../connections/service.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import { syslog as family } from '../../contracts/network/syslog.js';
import { openLab } from '../logs/syslog-lab.fixture.js';
import { syslogHandlers } from './syslog.js';

const source = { connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] };

function openHandlers() {
  const { workspace, syslog } = openLab();
  const outputs = { connectionSourcesForFiles: async () => [source] }; // as if all files were published with mail in them
  const store = { workspace: () => workspace, outputPlace: () => ({ workspace }), dataDirectory: () => workspace };
  const { handlers } = syslogHandlers({ syslog, outputs, store: store as never, vopra: noVopra });
  const agent = runningAgent({ workspace, root: join(workspace, 'output') });
  const ask = (
    operation: keyof typeof family,
    input: object,
    call: { agent?: AgentRequestContext; key?: string } = {},
  ) => handlers[operation]?.(family[operation].input.parse(input), call as never);
  return { workspace, agent, ask };
}

test('an agent reads no account data by way of a log', async () => {
  const { ask, agent } = openHandlers();
  const log = { path: 'logs/root.log' };
  await expect(ask('syslog.analyze', log, { agent })).rejects.toMatchObject({ code: 'AGENT_PROTECTED' });
  expect(await ask('syslog.analyze', log)).toHaveProperty('runId');
});

test('the same key of the user and of an agent makes two saves', async () => {
  const { ask, agent } = openHandlers();
  const { runId } = (await ask('syslog.analyze', { path: 'logs/root.log' })) as { runId: string };
  const evidence = [{ eventId: 'e7', retentionDecision: 'keep', value: 'valuable', reason: 'Seen' }];
  const save = { runId, finalize: false, evidence, decisions: [] };
  const paths = [{ key: 'k' }, { key: 'k', agent }, { key: 'k' }].map(async (call) => {
    return ((await ask('syslog.save', save, call)) as { path: string }).path;
  });
  expect(new Set(await Promise.all(paths)).size).toBe(2);
});

test('without the device tool nothing is touched, and what went wrong inside stays inside', async () => {
  const { ask, workspace } = openHandlers();
  await expect(ask('syslog.collect', {})).rejects.toMatchObject({ code: 'VOPRA_CLI_UNAVAILABLE' });
  expect(existsSync(join(workspace, '.ruravo-syslog'))).toBe(false);
  await expect(ask('syslog.analyze', { path: 'logs/missing.log' })).rejects.toMatchObject({
    code: 'EXECUTION_FAILED',
    detail: 'Syslog input unavailable or analysis failed. Check the authorized workspace file.',
  });
});
