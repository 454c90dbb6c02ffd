import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'esbuild';
import { afterAll, expect, it } from 'vitest';
import { startScriptedProvider } from '../../../tests/kit/scripted-provider.js';
import { PI_PACKAGE, PI_VERSION } from './index.js';

const folder = mkdtempSync(join(tmpdir(), 'readme-'));
afterAll(() => rmSync(folder, { recursive: true }));

const read = (name: string) => readFileSync(join(import.meta.dirname, '..', name), 'utf8');

it('knows its own name and version', () => {
  expect(JSON.parse(read('package.json'))).toMatchObject({ name: PI_PACKAGE.name, version: PI_VERSION });
});

it('does what the program in the README says, in every format', async () => {
  const program = join(folder, 'program.mjs');
  await build({
    stdin: { contents: /```js\n(.*?)```/s.exec(read('README.md'))?.[1] ?? '', resolveDir: import.meta.dirname },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    conditions: ['ulmira-source'],
    banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
    logLevel: 'error',
  });
  const provider = await startScriptedProvider();
  provider.otherwise(({ messages }) => {
    const last = messages.at(-1);
    return last?.role === 'tool'
      ? [{ text: 'Take ' }, { text: 'a coat.' }]
      : [{ call: 'weather', arguments: { city: 'Bergen' } }];
  });
  const child = spawn(process.execPath, [program, provider.url], {
    env: { ...process.env, TMPDIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const formats = ['openai-completions', 'openai-responses', 'anthropic-messages', 'google-generative-ai'];
  expect(await text(child.stdout)).toBe(formats.map((api) => `Take a coat. (${api})\n`).join(''));
  const results = provider.requests.map(({ messages }) => messages.at(-1)?.text);
  expect(results.filter((result) => result === 'It rains in Bergen.')).toHaveLength(formats.length);
  await provider.close();
});
