import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { MAX_JSON_BYTES } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';
import { openTestHost, providerKey } from '../../host/host.fixture.js';
import { ExecutionRecords } from '../records/execution-records.js';
import { type InspectedSection, InspectedSections } from './inspected-sections.js';

afterEach(() => vi.useRealTimers());

const agentId = 'dar-idovad';
const trace = (data: string) => ({
  type: 'trace' as const,
  event: { kind: 'request', at: new Date().toISOString(), label: 'Model request', data, truncated: false },
});

/** A turn with these traces, which has ended unless it goes on. */
async function inspecting({ traces = ['{}'], goesOn = false } = {}) {
  const host = await openTestHost();
  const target = { id: agentId, name: agentId, kind: 'agent' };
  const { id: executionId, agentDirectory } = await host.data('execution.start', { target, prompt: 'Roses?' });
  const worker = await host.started();
  for (const data of traces) worker.say(trace(data));
  worker.say({ type: 'text', delta: 'Red ones.' });
  if (!goesOn) worker.say({ type: 'completed' });
  await vi.waitFor(async () => {
    const { status, outputPreview } = await host.data('execution.status', {});
    expect([status, outputPreview]).toEqual([goesOn ? 'running' : 'succeeded', 'Red ones.']);
  });
  const ask = (request: object) => host.ask('execution.inspect', { executionId, ...request });
  return {
    ...host,
    ask,
    auditOf: (request: object) => host.ask('execution.audit', { agentId, executionId, ...request }),
    executionId,
    worker,
    agentDirectory: String(agentDirectory),
    folder: join(agentDirectory, '.ruravo/executions', executionId),
    /** A whole section, page by page. */
    async read(section: string, eventIndex?: number) {
      const pages = [];
      let next: { offset: number; expectedHash?: string } | undefined = { offset: 0 };
      while (next) {
        const page = await host.data('execution.inspect', { executionId, section, eventIndex, ...next });
        expect(jsonBytes({ ok: true, data: page })).toBeLessThanOrEqual(MAX_JSON_BYTES);
        pages.push(page);
        next = page.complete ? undefined : { offset: page.nextOffset, expectedHash: page.sha256 };
      }
      const content = pages.map((page) => page.content).join('');
      expect(pages[0].totalBytes).toBe(Buffer.byteLength(content));
      return { pages: pages.length, content: JSON.parse(content) };
    },
  };
}

test('every section is read whole, however long it is and whatever stands in it', async () => {
  const long = JSON.stringify('"🌹\n'.repeat(10_000));
  const { read } = await inspecting({ traces: ['{"model":"lab"}', long] });
  const find = vi.spyOn(ExecutionRecords.prototype, 'find');
  const record = await read('record');
  expect(record.pages).toBeGreaterThan(3);
  expect(find.mock.calls.length).toBeLessThan(3); // only the first page costs a look at the record
  expect(record.content).toEqual(await find.mock.results[0]?.value);
  find.mockRestore();
  expect((await read('snapshot')).content).toMatchObject({ prompt: 'Roses?', context: { id: agentId } });
  expect(await read('pricing')).toEqual({ pages: 1, content: [] });
  expect((await read('trace', 1)).content).toMatchObject({ kind: 'request', data: long });
  expect((await read('diagnostics')).content).toMatchObject({
    outcome: { status: 'succeeded' },
    analysisAvailable: true,
    analysisTruncated: false,
    traces: [
      { eventIndex: 0, bytes: 15 },
      { eventIndex: 1, bytes: Buffer.byteLength(long) },
    ],
  });
  expect((await read('conversation')).content).toMatchObject({
    prompt: 'Roses?',
    text: 'Red ones.',
    incomplete: false,
  });
});

test('a reader of what still grows begins again, and missing evidence is no empty success', async () => {
  const { ask, worker, folder, read } = await inspecting({ traces: ['x'.repeat(40_000)], goesOn: true });
  const first = await ask({});
  expect(first).toMatchObject({ ok: true, data: { complete: false } });
  const { nextOffset: offset, sha256: expectedHash } = first.ok ? (first.data as Record<string, unknown>) : {};
  worker.say({ type: 'text', delta: ' And white ones.' });
  worker.say(trace('{}'));
  await vi.waitFor(async () =>
    expect(await ask({ offset, expectedHash })).toMatchObject({ error: { code: 'AGENT_CONFLICT' } }),
  );
  expect((await read('conversation')).content).toMatchObject({ text: 'Red ones. And white ones.' });

  expect(await ask({ section: 'trace', eventIndex: 2 })).toMatchObject({ error: { code: 'AGENT_NOT_FOUND' } });
  await rm(join(folder, 'snapshot.json'));
  expect(await ask({ section: 'snapshot' })).toMatchObject({ error: { code: 'AGENT_NOT_FOUND' } });
  expect((await read('conversation')).content).toMatchObject({ prompt: null, incomplete: true });
  for (const request of [{ eventIndex: 0 }, { section: 'trace' }]) {
    expect(await ask(request)).toMatchObject({ error: { code: 'INVALID_REQUEST', invalidParameters: ['eventIndex'] } });
  }
});

test('the log of a reading keeps its first moment and its last 32 events, and no credential', async () => {
  const { auditOf, agentDirectory, executionId } = await inspecting();
  const auditId = randomUUID();
  const details = Array.from({ length: 33 }, (_, event) => `${event} ${providerKey} ${'\u0001'.repeat(450)}`);
  await Promise.all(details.map((detail) => auditOf({ auditId, phase: 'failed', detail })));
  const answer = await auditOf({ auditId, phase: 'loaded' });
  expect(answer).toEqual({ ok: true, data: { auditId, path: `.ruravo/analysis-events/${auditId}.json` } });

  const text = await readFile(join(agentDirectory, `.ruravo/analysis-events/${auditId}.json`), 'utf8');
  const log = JSON.parse(text);
  expect(text).not.toContain(providerKey);
  expect(log).toMatchObject({ version: 1, agentId, executionId, phase: 'loaded', modelExecution: false });
  expect(log.events).toHaveLength(32);
  expect([log.events[0].detail.slice(0, 2), log.startedAt <= log.events[0].at]).toEqual(['2 ', true]);
  expect(await auditOf({ auditId, executionId: randomUUID(), phase: 'started' })).toMatchObject({
    error: { code: 'AGENT_CONFLICT' },
  });
});

test('eight sections are kept for a minute, as long as they take less than 64 MiB together', () => {
  vi.useFakeTimers();
  const sections = new InspectedSections();
  const section = (mebibytes: number): InspectedSection => ({
    content: '',
    sha256: '',
    totalBytes: mebibytes * 2 ** 20,
    agent: { id: agentId, directory: '' },
    stamp: '',
    isLive: false,
  });
  const keep = (...sizes: number[]) => {
    for (const [key, size] of sizes.entries()) sections.keep(`${key}`, section(size));
    return sizes.flatMap((_, key) => (sections.get(`${key}`) ? [key] : []));
  };
  expect(keep(1, 1, 1, 1, 1, 1, 1, 1, 1)).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
  vi.advanceTimersByTime(59_999);
  expect(keep(30, 30, 65)).toEqual([0, 1]);
  vi.advanceTimersByTime(59_999);
  expect([sections.get('0'), sections.get('8')]).toEqual([section(30), undefined]);
  vi.advanceTimersByTime(1);
  expect(sections.get('0')).toBeUndefined();
});
