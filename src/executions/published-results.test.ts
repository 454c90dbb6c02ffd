import { expect, test } from 'vitest';
import { Refusal } from '../contracts/operation.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import type { AgentOutputs } from './published-results.js';
import { settle, useScriptedTime } from './scripted-time.fixture.js';
import { request, scriptedRuntime } from './scripted-worker.fixture.js';

useScriptedTime();

async function running() {
  const written: Parameters<AgentOutputs['publish']>[] = [];
  let tell = (_output: OutputWriteResultSchema) => {};
  const outputs: AgentOutputs = {
    fileOf: async ({ configured }, { path }) => `${configured}/${path}`,
    async publish(...call) {
      written.push(call);
      const [, input, { attribution }] = call;
      if (input.path === 'refused') throw new Refusal('OUTPUT_PATH_INVALID', 'Use a relative path.', ['path']);
      if (input.path === 'broken') throw new Error('disk full');
      const output = {
        path: String(input.path),
        revision: '1',
        bytes: 1,
        sha256: '',
        archivePath: null,
        attribution,
        writtenAt: '2030-01-01T00:00:00.000Z',
      };
      tell(output);
      return output;
    },
    subscribe(listener) {
      tell = listener;
      return () => {};
    },
  };
  const scripted = scriptedRuntime({
    outputs,
    outputDirectory: () => '/workspace/output',
    previews: { capture: async () => {} },
  });
  const { id } = scripted.runtime.start(request());
  await settle();
  const write = (path: string, more = {}) =>
    scripted.worker().say({ type: 'output_write', callId: path, input: { path, content: 'x', ...more } });
  return { ...scripted, id, written, write };
}

test('a file is published in the name of its agent and reported to everybody', async () => {
  const { worker, written, write, events, id } = await running();
  write('poem.md');
  write('shared.md', { pathBase: 'shared' });
  await settle();
  const text = { content: 'x', mode: 'override' };
  expect(written.map(([{ configured }, input, { requestId }]) => [configured, input, requestId])).toEqual([
    ['/workspace/output', { ...text, path: 'poem.md', agentId: 'writer' }, `agent:${id}:poem.md`],
    ['/workspace/output', { ...text, path: 'shared.md' }, `agent:${id}:shared.md`],
  ]);
  expect(worker().heard.at(-1)).toMatchObject({ type: 'output_result', result: { ok: true } });
  expect(events).toMatchObject([{ type: 'output', output: { path: 'poem.md' } }, { type: 'output' }]);
});

test('a request that no tool of ours would send is refused with the names of its wrong fields', async () => {
  const { worker, written, write } = await running();
  write('poem.md', { mode: 'edit', content: 1, force: true });
  write('poem.docx', { artifact: { format: 'docx', title: 'Poem', blocks: [] } });
  await settle();
  expect(written).toEqual([]);
  const refused = (...invalidParameters: string[]) => ({ error: { code: 'INVALID_REQUEST', invalidParameters } });
  expect(worker().heard.slice(1)).toMatchObject([
    { result: refused('content', 'input') },
    { result: refused('artifact.blocks', 'input') },
  ]);
});

test.each([
  [['poem.md'], 'succeeded', undefined, undefined],
  [['refused'], 'failed', 'OUTPUT_PATH_INVALID', 'Use a relative path.'],
  [['broken'], 'failed', 'OUTPUT_WRITE_FAILED', ''],
  [['refused', 'poem.md'], 'succeeded', undefined, undefined],
  [['refused', 'output_error'], 'failed', 'OUTPUT_PATH_INVALID', 'Use a relative path.'],
  [['output_error'], 'failed', 'OUTPUT_WRITE_FAILED', expect.stringMatching(/^Output presentation failed\./)],
  [['output_error', 'preview'], 'succeeded', undefined, undefined],
])('after %j the execution has %s', async (steps, status, code, message) => {
  const { runtime, worker, write, id } = await running();
  const preview = { id: '1', kind: 'text', title: 'Poem', content: '' };
  for (const step of steps) {
    if (step === 'output_error') worker().say({ type: 'output_error' });
    else if (step === 'preview') worker().say({ type: 'ui_preview', callId: '1', preview });
    else write(step);
    await settle();
  }
  worker().say({ type: 'completed' });
  await settle();
  const { failure, ...outcome } = runtime.status(id);
  expect([outcome.status, failure?.code, failure?.message]).toEqual([status, code, message]);
});

test('what is too large, no preview, or comes after a stop is refused and reaches nobody', async () => {
  const { runtime, worker, write, written, events, id } = await running();
  write('large', { content: 'x'.repeat(32_588) });
  worker().say({ type: 'ui_preview', callId: 'odd', preview: { id: 'odd', kind: 'film' } });
  const text = { id: 'p', kind: 'text', title: 't', content: '' };
  const room = 32_588 - JSON.stringify(text).length;
  const ofBytes = (bytes: number) => 'é'.repeat(16_000).padEnd(bytes - 16_000, 'x');
  worker().say({ type: 'ui_preview', callId: 'fits', preview: { ...text, content: ofBytes(room) } });
  worker().say({ type: 'ui_preview', callId: 'large', preview: { ...text, content: ofBytes(room + 1) } });
  runtime.cancel(id).catch(() => {});
  write('late');
  await settle();
  expect(written).toEqual([]);
  expect(events.map(({ type }) => type)).toEqual(['ui_preview']);
  const answers = worker().heard.flatMap((heard) => ('result' in heard ? [[heard.callId, heard.result.ok]] : []));
  expect(Object.fromEntries(answers)).toEqual({ large: false, odd: false, fits: true, late: false });
});
