import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createBashToolDefinition } from './bash.js';
import { testFolder, textOf } from './folder.fixture.js';

test.each([
  ['output and errors', 'echo out; echo err >&2', 'out\nerr', 0],
  ['a failure', 'echo no; exit 3', 'no\n\n[Exit code 3.]', 3],
  ['a signal', 'kill -9 $$', '[No output.]\n\n[Exit code 137.]', 137],
  ['closed input', 'cat; echo done', 'done', 0],
  ['the last state of a progress bar', "printf '10%%\\r50%%\\r100%%\\r\\nok'", '100%\nok', 0],
  ['plain text instead of colours', "printf '\\033[31mrot\\033[0m 日本\\0'", 'rot 日本', 0],
])('shows %s', async (_name, command, expected, exitCode) => {
  const result = await createBashToolDefinition(await testFolder()).execute('call', { command });
  expect(result.content).toEqual([{ type: 'text', text: expected }]);
  expect(result.isError).toBe(exitCode !== 0);
  expect(result.structuredContent).toMatchObject({ exit_code: exitCode });
});

test('keeps the end of 50 MB of output', async () => {
  const bash = createBashToolDefinition(await testFolder());
  const text = await textOf(bash, { command: 'yes "some line of output" | head -c 50000000; echo; echo the end' });
  expect(text).toMatch(/^\[The end of 50000009 bytes.*\]\n\nsome line of output\n[\s\S]*\nthe end$/);
  expect(text.length).toBeLessThan(52_000);
});

test('cuts a single long line of output between characters', async () => {
  const bash = createBashToolDefinition(await testFolder());
  expect(await textOf(bash, { command: "yes 😀 | head -n 30000 | tr -d '\\n'; echo" })).toMatch(/^\[.*\]\n\n(😀)+$/u);
});

/** A loop that no polite signal ends, and that shows in a file whether it still runs. */
const TICKER = '(trap "" TERM; while true; do echo tick >> ticks; sleep 0.01; done)';

test.each([
  ['a background job of a command that ends', `${TICKER} & while [ ! -e ticks ]; do sleep 0.01; done`, false],
  ['an aborted command that ignores its end', `trap "" TERM; ${TICKER}`, true],
  ['the grandchildren of an aborted command', `bash -c '${TICKER} & wait'`, true],
])('leaves nothing behind of %s', async (_name, command, isAborted) => {
  const folder = await testFolder();
  const signal = isAborted ? AbortSignal.timeout(200) : undefined;
  const call = textOf(createBashToolDefinition(folder), { command }, signal);
  if (isAborted) await expect(call).rejects.toThrow(/aborted/);
  else await call;

  const { size } = await stat(join(folder, 'ticks'));
  await sleep(50);
  expect((await stat(join(folder, 'ticks'))).size).toBe(size);
});

test('a command that takes too long can clean up, and its output is shown', async () => {
  const command = 'trap "echo cleaned; exit" TERM; echo started; while true; do sleep 0.01; done';
  const result = await createBashToolDefinition(await testFolder()).execute('call', { command, timeout: 1 });
  const [text] = result.content;
  expect(text).toMatchObject({
    text: expect.stringMatching(/^started\n(.*\n)?cleaned\n\n\[.* stopped after 1 seconds/),
  });
  expect(result).toMatchObject({ isError: true, details: { error: { code: 'BASH_TIMEOUT', timeoutSeconds: 1 } } });
});

test.runIf(process.platform === 'linux')('does not wait for a process that went its own way', async () => {
  const start = Date.now();
  expect(await textOf(createBashToolDefinition(await testFolder()), { command: 'setsid sleep 30 & echo x' })).toBe('x');
  expect(Date.now() - start).toBeLessThan(20_000);
});
