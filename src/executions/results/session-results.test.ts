import { randomUUID } from 'node:crypto';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { openTestHost } from '../../host/host.fixture.js';
import { resultItems } from './result-items.js';
import { savedPreview } from './saved-preview.js';

const agentId = 'dar-idovad';
const long = '水'.repeat(10_000);
const note = (id: string, content = 'Water on Monday.') => ({ id, kind: 'text' as const, title: 'Roses', content });

/** An agent in the middle of a turn. */
async function showing() {
  const host = await openTestHost();
  const target = { id: agentId, name: agentId, kind: 'agent' };
  const { id: executionId, agentDirectory } = await host.data('execution.start', { target, prompt: 'Roses?' });
  const worker = await host.started();
  const answerOf = (callId: string) =>
    vi.waitFor(() => {
      const answer = worker.heard.find((request) => 'callId' in request && request.callId === callId);
      if (!answer || !('result' in answer)) throw new Error('Not yet.');
      return answer.result;
    });
  return {
    ...host,
    executionId,
    worker,
    folder: join(agentDirectory, '.ruravo/executions', executionId),
    show: (preview: object, callId = randomUUID()) => {
      worker.say({ type: 'ui_preview', callId, preview });
      return answerOf(callId);
    },
    /** Every card, page by page. */
    async cards() {
      const cards = [];
      for (let offset: number | null = 0; offset !== null; ) {
        const page = await host.data('sessions.results', { agentId, executionId, offset });
        cards.push(...page.items);
        offset = page.nextOffset;
      }
      return cards;
    },
    save: (previewId: string) => host.ask('sessions.saveResult', { agentId, executionId, previewId }),
  };
}

test('a card is saved once, whoever is killed in between, and stays the file that it became', async () => {
  const { directory, folder, show, cards, save } = await showing();
  await show(note('b'));
  await show(note('__proto__'));
  await show(note('b', 'Water on Tuesday.'));
  expect(await cards()).toEqual([
    { kind: 'preview', preview: note('__proto__') },
    { kind: 'preview', preview: note('b', 'Water on Tuesday.') },
  ]);

  const [saved, again] = await Promise.all([save('__proto__'), save('__proto__')]);
  expect(saved).toMatchObject({
    ok: true,
    data: { attribution: { source: 'user', agentId: null, executionId: null } },
  });
  expect(again).toEqual(saved);
  await rm(join(folder, 'result-saves.json')); // as if the host had died before it wrote the receipt
  expect(await save('__proto__')).toEqual(saved);
  await show(note('__proto__', 'Never.'));
  expect(await save('__proto__')).toEqual(saved);
  expect((await cards()).at(-1)).toEqual({ kind: 'output', output: saved.ok && saved.data });

  const [file = '', ...others] = await readdir(join(directory, 'output/saved-previews'));
  expect([others, await readFile(join(directory, 'output/saved-previews', file), 'utf8')]).toEqual([
    [],
    'Water on Monday.',
  ]);
  expect(await save('c')).toMatchObject({ error: { code: 'AGENT_NOT_FOUND' } });
});

test('a card belongs to the conversation that is open', async () => {
  const { ask, data, worker, show, save, cards, executionId } = await showing();
  await show(note('a'));
  worker.say({ type: 'completed' });
  await vi.waitFor(async () => expect(await data('execution.status', {})).toMatchObject({ status: 'succeeded' }));
  expect(await cards()).toHaveLength(1);
  const refused = { error: { code: 'AGENT_CONFLICT', message: expect.stringMatching(/another conversation\.$/) } };
  expect(await ask('sessions.results', { agentId: 'create-agent', executionId })).toMatchObject(refused);
  await data('agents.newSession', { agentId });
  expect(await ask('sessions.results', { agentId, executionId })).toMatchObject(refused);
  expect(await save('a')).toMatchObject(refused);
});

test.each([
  ['as many as are kept', Array.from({ length: 100 }, (_, card) => note(`${card}`)), note('the 101st')],
  ['as much as can be read again', Array.from({ length: 34 }, (_, card) => note(`${card}`, long)), note('more', long)],
])('an execution can show %s; what it shows again replaces the first', async (_, previews, tooMuch) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { folder, show, cards } = await showing();
  await writeFile(join(folder, 'previews.json'), JSON.stringify(previews));
  expect(await show(tooMuch)).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  expect(await cards()).toHaveLength(previews.length);
  expect(await show(note('0', 'Another.'))).toMatchObject({ ok: true });
  expect(await cards()).toHaveLength(previews.length);
  vi.restoreAllMocks();
});

test('every preview is shown, and of too many files the newest, each as it was written last', () => {
  const written = (path: number, second: number) => {
    const writtenAt = new Date(second * 1_000).toISOString();
    const attribution = { source: 'agent', agentId, executionId: 'a' };
    const output = {
      path: `${path}.md`,
      revision: '',
      bytes: 1,
      sha256: '',
      archivePath: null,
      attribution,
      writtenAt,
    };
    return { kind: 'output', at: writtenAt, label: '', data: JSON.stringify(output), truncated: false };
  };
  const files = Array.from({ length: 200 }, (_, file) => written(file, file));
  const damaged = { ...written(200, 200), data: '{"path":"200.md"' };
  const record = { analysis: { events: [...files, damaged, written(0, 300)] } } as unknown as ExecutionRecordSchema;
  const { items, omitted } = resultItems(record, [note('a')], new Map());
  expect([items.length, omitted]).toEqual([200, 1]);
  expect(items.slice(0, 3)).toMatchObject([
    { preview: { id: 'a' } },
    { output: { path: '0.md', writtenAt: '1970-01-01T00:05:00.000Z' } },
    { output: { path: '2.md' } },
  ]);
});

test.each([
  ['Roses & thorns: 3×', /^saved-previews\/Roses-thorns-3--[0-9a-f]{12}\.md$/],
  ['?!', /^saved-previews\/--[0-9a-f]{12}\.md$/],
  [`${'a'.repeat(59)}𠮷𠮷`, /^saved-previews\/a{59}-[0-9a-f]{12}\.md$/],
])('"%s" becomes the name of a file', (title, path) => {
  expect(savedPreview(randomUUID(), { ...note('a'), title }).path).toMatch(path);
});
