/*
 * Runs a scripted model in a real worker process and checks what its calls for notes, reports and
 * previews leave behind. A call goes from the model through the worker to the output store or the
 * preview capture; the runtime publishes events, and the answer returns to the model. The tests
 * compare these ends: the answers the model read, the files in the lab, the events and the outcome
 * of the run. `presenting` sets all this up and has the test's end take it down.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ExecutionEvent } from '../../src/contracts/executions/execution-event.js';
import type { UiPreview } from '../../src/contracts/outputs/ui-preview.js';
import { AgentRuntime } from '../../src/executions/agent-runtime.js';
import { agentContext, request } from '../../src/executions/scripted-worker.fixture.js';
import { createPiWorkerFork } from '../../src/executions/workers/worker-fork.js';
import { OutputLab } from '../../src/outputs/output-store.fixture.js';
import { buildWorker } from '../../src/worker/forked-worker.fixture.js';
import { type ScriptedProvider, startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';

/** An agent with a real worker and a real output folder. Only its model follows a script. */
async function presenting() {
  const lab = await OutputLab.open();
  onTestFinished(() => lab.close());
  const [program, provider] = await Promise.all([buildWorker(), startScriptedProvider()]);
  onTestFinished(() => Promise.all([rm(program, { recursive: true }), provider.close()]).then(() => {}));
  // The worker gets the same folder as its `agentDir`, so this is where it finds the scripted
  // model. It must be written before the first run.
  await writeModelsFile(lab.workspace, provider.url);
  const events: ExecutionEvent[] = [];
  const kept: UiPreview[] = [];
  const runtime = new AgentRuntime({
    fork: createPiWorkerFork({
      entry: join(program, 'main.js'),
      agentDir: lab.workspace,
      workspace: lab.workspace,
      credentials: { OPENAI_API_KEY: 'sk-scripted' },
    }),
    outputDirectory: () => lab.root,
    outputs: lab.store,
    previews: { capture: async (_agentId, _executionId, preview) => void kept.push(preview) },
    publish: (event) => events.push(event),
  });
  onTestFinished(() => runtime.dispose());
  const cwd = join(lab.workspace, 'agents', 'writer');
  await mkdir(cwd, { recursive: true });
  // A new session for each prompt, so a run does not see the conversation before it and `answers`
  // covers that run alone.
  const say = (prompt: string) =>
    runtime.run(request({ prompt, context: agentContext({ cwd, sessionId: randomUUID() }) }));
  return { lab, provider, say, events, kept };
}

/** What the model read of its calls in its last turn. */
const answers = ({ requests }: ScriptedProvider) =>
  requests.at(-1)?.messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : [])) ?? [];

/**
 * `table` is the id of the element that the chart draws from; any value other than `prices` points
 * to nothing and spoils the report. A price also serves as the id of its row, so the prices passed
 * in should differ.
 */
const reportOf = (prices: number[], table = 'prices') => ({
  schemaVersion: 1,
  title: 'Roses',
  source: { label: 'Market', reference: 'https://example.com/roses', sample: true },
  spec: {
    root: 'root',
    elements: {
      root: { type: 'Stack', children: ['prices', 'trend', 'gardens', 'steps'] },
      prices: {
        type: 'DataTable',
        props: {
          id: 'prices',
          label: 'Prices',
          columns: [
            { key: 'colour', label: 'Colour' },
            { key: 'price', label: 'Price (USD)' },
          ],
          rows: prices.map((price) => ({ id: `${price}`, values: { colour: 'red', price } })),
        },
      },
      trend: {
        type: 'Chart',
        props: { table, title: 'By colour', kind: 'bar', category: 'colour', aggregate: 'sum', value: 'price' },
      },
      gardens: {
        type: 'LocationMap',
        props: { title: 'Gardens', locations: [{ id: 'a', label: 'Kew', latitude: 51.48, longitude: -0.29 }] },
      },
      steps: {
        type: 'FlowDiagram',
        props: {
          title: 'Care',
          nodes: [
            { id: 'cut', label: 'Cut' },
            { id: 'water', label: 'Water' },
          ],
          edges: [{ id: 'then', from: 'cut', to: 'water' }],
        },
      },
    },
  },
});

test('an agent publishes a note and a report, corrects what is refused, and polishes once', async () => {
  const { lab, provider, say, events } = await presenting();
  provider.call('render_ui', { path: 'notes.md', content: '# Roses\n\nWater on Monday.' });
  // The chart asks for `price`, which is a column and not a table, so this call is refused. The
  // next one sends the same report with the right reference.
  provider.call('render_ui', { path: 'roses.ui.json', report: reportOf([3], 'price') });
  provider.call('render_ui', { path: 'roses.ui.json', report: reportOf([3]) });
  provider.call('render_ui', { path: 'roses.ui.json', report: reportOf([3, 4]) });
  provider.say('Done.');
  expect(await say('Report on roses.')).toMatchObject({ text: 'Done.', outcome: { status: 'succeeded' } });

  const [note = '', refusal, draft = '', polished = ''] = answers(provider);
  // 25 bytes: 7 for the heading, 2 line breaks and 16 for the sentence. The path shows that the
  // agent's own folder is put in front of the name it gave.
  expect(JSON.parse(note)).toMatchObject({ ok: true, data: { path: 'agents/writer/notes.md', bytes: 25 } });
  // A refusal is plain text, unlike the JSON of the other answers, and names the exact field to
  // correct.
  expect(refusal).toMatch(
    /^Nothing was sent\. Correct the call:\n- report\.spec\.elements\.trend\.props\.table: Chart "trend" references "price", which is not a DataTable element\./,
  );
  // One row of prices draws two warnings, and the second row in the next call clears one of them.
  // The note to the model limits the polishing to one more round.
  expect(JSON.parse(draft)).toMatchObject({
    data: { diagnostics: { status: 'needs_polish', warnings: { length: 2 } } },
    charts: [{ title: 'By colour', kind: 'bar', measure: 'price' }],
    presentationNote: expect.stringMatching(/do not loop more than once\.$/),
  });
  // The polished report has the same path as the draft, so the draft is moved below `deleted/` and
  // not lost.
  expect(JSON.parse(polished)).toMatchObject({
    data: { archivePath: expect.stringMatching(/^deleted\//), diagnostics: { warnings: { length: 1 } } },
    presentationNote: expect.stringMatching(/without repeating the report\.$/),
  });
  expect(await lab.text('agents/writer/notes.md')).toBe('# Roses\n\nWater on Monday.');
  expect(JSON.parse(await lab.text('agents/writer/roses.ui.json'))).toMatchObject(reportOf([3, 4]));
  // Four calls but three events: the refused one publishes nothing, and the polished report is
  // announced again under the same path.
  expect(events.flatMap((event) => (event.type === 'output' ? [event.output.path] : []))).toEqual([
    'agents/writer/notes.md',
    'agents/writer/roses.ui.json',
    'agents/writer/roses.ui.json',
  ]);
});

test('a preview reaches the windows and no file; a refused result is a failed run', async () => {
  const { lab, provider, say, events, kept } = await presenting();
  // The report goes in as JSON text here and as an object in the test above; both forms are
  // accepted.
  provider.call('render_ui', { save: false, report: JSON.stringify(reportOf([3, 4])) });
  provider.say('Look.');
  expect((await say('Show me roses.')).outcome.status).toBe('succeeded');
  expect(events.flatMap((event) => (event.type === 'ui_preview' ? [event.preview] : []))).toEqual(kept);
  expect(kept).toMatchObject([{ kind: 'report', report: reportOf([3, 4]) }]);
  // Not even the output folder exists, so the preview has written nothing there. This must be
  // checked before the next call tries to write.
  expect(existsSync(lab.root)).toBe(false);

  provider.call('write_output', { path: '../notes.md', content: 'a' });
  provider.say('Saved.');
  const { outcome } = await say('Save it.');
  // The model ends with "Saved.", yet the run fails with the code of the refused call. In the test
  // above a refused call was followed by a good one, and that run succeeded.
  expect(outcome).toMatchObject({ status: 'failed', failure: { code: 'OUTPUT_PATH_INVALID' } });
  expect(JSON.parse(answers(provider).at(-1) ?? '')).toMatchObject({ code: 'OUTPUT_PATH_INVALID' });
});
