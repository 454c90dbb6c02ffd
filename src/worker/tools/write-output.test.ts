import { expect, test } from 'vitest';
import { callTool } from './agent.fixture.js';
import { TestPublisher } from './publisher.fixture.js';
import { createRenderUiTool } from './render-ui.js';
import { createWriteOutputTool } from './write-output.js';
import { consumeOutputPolishAllowance } from './write-output-polish.js';

function publishing() {
  const publisher = new TestPublisher();
  const tools = [createWriteOutputTool(publisher), createRenderUiTool(publisher)];
  const publish = async (path: string, content: string, tool = 'write_output') =>
    JSON.parse(await callTool(tools, tool, { path, content }));
  return { publisher, tools, publish };
}

test('sends a text without its legacy flag and gives the receipt back', async () => {
  const { publisher, tools } = publishing();
  const text = await callTool(tools, 'write_output', { path: 'a.md', content: 'a', force: true });
  expect(publisher.written).toEqual([{ path: 'a.md', mode: 'override', content: 'a' }]);
  expect(JSON.parse(text)).toMatchObject({ ok: true, data: { path: 'agents/garden/a.md' } });
  expect(text).not.toContain('presentationNote');
});

test('sends nothing that is wrong, and says what is', async () => {
  const { publisher, tools } = publishing();
  const message = await callTool(tools, 'write_output', { path: 'a.md', mode: 'edit', content: 'a', file: 'a' }).catch(
    (error: Error) => error.message,
  );
  expect(message).toBe('Nothing was sent. Correct the call:\n- Unrecognized key: "file"\n- find: edit requires find');
  expect(publisher.written).toEqual([]);
});

test('what the host refuses is an error that holds its whole record', async () => {
  const { publish } = publishing();
  const message = await publish('refused.md', 'a').catch((error: Error) => error.message);
  expect(JSON.parse(message)).toMatchObject({ code: 'OUTPUT_PATH_INVALID', invalidParameters: ['path'] });
});

test('asks for a better version once for each file and execution, whichever tool published it', async () => {
  const { publisher, publish } = publishing();
  const isAsked = async (...args: Parameters<typeof publish>) =>
    /revise and republish once/.test((await publish(...args)).presentationNote);
  expect(await isAsked('a.md', 'clean')).toBe(false);
  expect(await isAsked('a.md', 'draft')).toBe(true);
  expect(await isAsked('a.md', 'draft')).toBe(false);
  expect(await isAsked('a.md', 'draft', 'render_ui')).toBe(false);
  expect(await isAsked('b.md', 'draft', 'render_ui')).toBe(true);
  publisher.executionId = 'second';
  expect(await isAsked('a.md', 'draft')).toBe(true);
  publisher.executionId = undefined; // the receipt tells whose it was
  expect(await isAsked('a.md', 'draft')).toBe(false);
});

test('remembers the last 512 files', () => {
  const publisher = new TestPublisher();
  const ask = (file: number) => consumeOutputPolishAllowance(publisher, 'first', `file:${file}`, true);
  for (let file = 0; file < 512; file++) expect(ask(file)).toBe(true);
  expect(ask(0)).toBe(false);
  expect(ask(512)).toBe(true);
  expect(ask(1)).toBe(false);
  expect(ask(0)).toBe(true);
});
