import { randomUUID } from 'node:crypto';
import { access, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestHost } from '../host/host.fixture.js';
import { ScheduleFile } from './schedule-file.js';

const dueAtOnce = { prompt: 'Look after the lab.', firstRunAt: '2024-01-01T00:00:00Z', intervalMinutes: 60 };
const refusal = (detail: string) => ({ error: { message: expect.stringContaining(detail) } });

test('while an agent works on its schedule, folders stay and it cannot stop itself; its reports outlive it', async () => {
  const host = await openTestHost();
  const { ask, data, directory } = host;
  const agentId = await host.createAgent({ name: 'Writer' });
  const scheduleId = randomUUID();
  await data('schedules.create', { ...dueAtOnce, id: scheduleId, agentId });
  const worker = await host.started();
  const latest = async () => (await data('schedules.inspect', { scheduleId })).runs[0];
  await vi.waitFor(async () => expect((await latest()).stage).toBe('Agent running'));

  const outputDirectory = join(directory, 'elsewhere');
  expect(await ask('settings.update', { outputDirectory })).toMatchObject(refusal('cancel scheduled work before'));
  const callId = 'own';
  const request = { operation: 'schedules.control', input: { scheduleId, action: 'stop' } };
  worker.say({ type: 'operation_request', callId, request });
  await vi.waitFor(() => {
    const reply = worker.heard.find((message) => message.type === 'operation_result');
    expect(reply).toMatchObject({ callId, result: refusal('running schedule from the UI') });
  });

  worker.say({ type: 'text', delta: 'All is well.' });
  worker.say({ type: 'completed' });
  await vi.waitFor(async () => expect((await latest()).status).toBe('succeeded'));
  const { outputPath, publication } = await latest();
  const report = outputPath.replace('.json', '.md');
  expect(publication).toBe('saved');
  expect(await readFile(join(directory, 'output', report), 'utf8')).toMatch(/Failure: none\n(.*\n)+All is well\.\n$/);

  await data('agents.delete', { agentId, expectedRevision: 1, confirm: true });
  expect(await data('schedules.list')).toEqual({ schedules: [] });
  const [removal = ''] = await readdir(join(directory, 'output', 'removed'));
  await access(join(directory, 'output', 'removed', removal, report));
});

test('the user hears of scheduled work that could not start, and of unknown agents at once', async () => {
  const { data, ask, desktop, directory } = await openTestHost({ key: '' });
  const agentId = 'dar-idovad';
  const scheduleId = randomUUID();
  expect(await ask('schedules.create', { ...dueAtOnce, id: scheduleId, agentId: 'nobody' })).toMatchObject({
    error: { code: 'INVALID_REQUEST', message: expect.stringContaining('Agent not found in this workspace.') },
  });
  await data('schedules.create', { ...dueAtOnce, id: scheduleId, agentId });
  await vi.waitFor(
    () => expect(desktop.notices.map(({ body }) => body)).toEqual(['Scheduled work could not start']),
    9_000,
  );
  const { runs } = await data('schedules.runs', { scheduleId });
  expect(runs).toMatchObject([{ failure: 'execution.start: PROVIDER_CREDENTIAL_MISSING', publication: 'saved' }]);
  const record = JSON.parse(await readFile(join(directory, 'output', runs[0].outputPath), 'utf8'));
  expect(record).toMatchObject({ executionId: null, status: 'failed', publication: 'saved' });
});

test('a full disk is not told of as a mistake in the request', async () => {
  const host = await openTestHost();
  const agentId = await host.createAgent({ name: 'Writer' });
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  vi.spyOn(ScheduleFile.prototype, 'revise').mockRejectedValue(full);
  vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  expect(await host.ask('schedules.create', { ...dueAtOnce, id: randomUUID(), agentId })).toMatchObject({
    error: { code: 'AGENT_STORAGE_FAILED', message: expect.stringContaining('The disk is full.') },
  });
});
