import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal } from '../../shared/bridge.fixture.js';
import { Analysis } from './analysis.js';
import { EvidenceHost, executionIds, fakeRecord, price } from './evidence-host.fixture.js';

const [newest, older] = executionIds;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open(executionId?: string, host = new EvidenceHost()) {
  if (!host.records.length) host.records = [fakeRecord(), fakeRecord({ id: older })];
  const analysis = new Analysis(host.api, 'network-query', executionId);
  return { host, analysis, close: analysis.start() };
}
const settle = () => vi.advanceTimersByTimeAsync(0);

test('shows the newest execution, in pages of one state, after its log says so', async () => {
  const host = new EvidenceHost();
  host.pageChars = 100;
  const { analysis } = open(undefined, host);
  await settle();
  expect(analysis.state).toMatchObject({ executionId: newest, loading: false, error: undefined, record: fakeRecord() });
  expect(analysis.state.logPath).toContain(host.audits[0]?.auditId);
  expect(host.phases).toEqual(['started', 'loaded']);
  expect(analysis.state.progress).toEqual({ loaded: 100, total: Buffer.byteLength(JSON.stringify(fakeRecord())) });

  analysis.refresh();
  await settle();
  expect(new Set(host.audits.map(({ auditId }) => auditId)).size).toBe(2);
});

test('follows an execution while it runs, then asks for its price', async () => {
  const host = new EvidenceHost();
  host.records = [fakeRecord({ status: 'running', endedAt: null, durationMs: null })];
  const answers = [price({ status: 'idle' }), price({ status: 'checking' }), price()];
  host.answers['execution.pricing'] = () => answers.shift() ?? refusal('INTERNAL_ERROR', 'execution.pricing');
  const { analysis } = open(newest, host);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(host.phases).toEqual(['started', 'loaded', 'loaded']);
  expect(host.count('execution.pricing')).toBe(0);

  host.records = [fakeRecord()];
  await vi.advanceTimersByTimeAsync(5_000);
  expect(analysis.state.price?.status).toBe('checking');
  host.priceChecks = [price()];
  await vi.advanceTimersByTimeAsync(1_500);
  expect(analysis.state).toMatchObject({ price: price(), priceChecks: [price()] });
  const asked = host.requests.filter(({ operation }) => operation === 'execution.pricing').map(({ input }) => input);
  expect(asked).toEqual([true, true, false].map((refresh) => ({ executionId: newest, refresh })));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([host.count('execution.pricing'), host.audits.length]).toEqual([3, 4]);
});

test('a record that changes while it is read gets three more chances, and new ones after a success', async () => {
  const host = new EvidenceHost();
  host.records = [fakeRecord({ status: 'running' })];
  const { 'execution.inspect': inspect } = host.answers;
  let conflicts = 3;
  host.answers['execution.inspect'] = (input) =>
    input.section === 'record' && conflicts-- > 0
      ? refusal('AGENT_CONFLICT', 'execution.inspect', 'Execution evidence changed.')
      : (inspect?.(input) ?? refusal('INTERNAL_ERROR', 'execution.inspect'));
  const { analysis } = open(newest, host);
  await vi.advanceTimersByTimeAsync(4_500);
  expect(analysis.state).toMatchObject({ error: undefined, record: { outcome: { status: 'running' } } });

  conflicts = 4;
  await vi.advanceTimersByTimeAsync(5_000 + 4_500);
  expect(analysis.state.error).toContain('Execution evidence changed.');
  expect(analysis.state.record).toBeDefined(); // what was read before is still true
  expect(host.phases.map((phase) => phase.replace(/:.*/, ''))).toEqual(['started', 'loaded', 'failed']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(host.audits).toHaveLength(3);
});

test('what cannot be logged is not shown', async () => {
  const host = new EvidenceHost();
  const { 'execution.audit': note } = host.answers;
  host.answers['execution.audit'] = (input) =>
    input.phase === 'loaded'
      ? refusal('AGENT_STORAGE_FAILED', 'execution.audit')
      : (note?.(input) ?? refusal('INTERNAL_ERROR', 'execution.audit'));
  const { analysis } = open(newest, host);
  await settle();
  expect(analysis.state.record).toBeUndefined();
  expect(analysis.state.error).toMatch(/^Analyse log could not be saved: /);
  expect(host.phases[1]).toMatch(/^failed: Analyse log could not be saved: /);
});

test('a page that never comes, and one that leads nowhere, end the reading with a reason', async () => {
  const host = new EvidenceHost();
  host.answers['execution.inspect'] = () => new Promise(() => {});
  const { analysis } = open(newest, host);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(analysis.state.error).toBe('Execution evidence read timed out. Retry the inspection.');
  expect(analysis.state.snapshotError).toBe(analysis.state.error);

  host.answers['execution.inspect'] = ({ executionId, section = 'record' }) => {
    const page = { content: '{', nextOffset: 0, complete: false, totalBytes: 9 };
    return { executionId, section, sha256: 'a'.repeat(64), ...page };
  };
  analysis.refresh();
  await settle();
  expect(analysis.state.error).toBe('Execution evidence pagination did not advance. Retry the inspection.');
});

test('whoever leaves while a record is read says so in the log, and hears no more', async () => {
  const host = new EvidenceHost();
  const { 'execution.inspect': inspect } = host.answers;
  const waiting: (() => void)[] = [];
  host.answers['execution.inspect'] = async (input) => {
    await new Promise<void>((resolve) => waiting.push(resolve));
    return inspect?.(input) ?? refusal('INTERNAL_ERROR', 'execution.inspect');
  };
  const { analysis, close } = open(newest, host);
  await settle();
  analysis.select(older);
  await settle();
  for (const go of waiting) go();
  await settle();
  expect(host.audits.map(({ executionId, phase }) => [executionId, phase])).toEqual([
    [newest, 'started'],
    [newest, 'cancelled'],
    [older, 'started'],
    [older, 'loaded'],
  ]);
  expect(analysis.state.record?.outcome.id).toBe(older);
  close();
  await settle();
  expect(host.audits).toHaveLength(4); // nothing was being read
});
