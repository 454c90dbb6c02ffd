import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { Workbench } from './workbench.js';

test('an agent mends a function of a project with a script of its own', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const projectDirectory = join(application.directory, 'project');
  await promisify(execFile)('git', ['init', '-q', projectDirectory]);
  await writeFile(join(projectDirectory, 'sum.mjs'), 'export const sum = (a, b) => a - b;\n');
  const check = "import { sum } from './sum.mjs';\nif (sum(2, 3) !== 5) throw new Error('Wrong.');\n";
  await writeFile(join(projectDirectory, 'check.mjs'), check);

  const { id } = await application.ask('agents.create', { name: 'Coder', coding: { projectDirectory } }, 'coder');
  const code = `
    const [place] = (await tools.grep({ pattern: 'a - b' })).split(':');
    const test = () => tools.bash({ command: 'node check.mjs; env' }).catch(({ message }) => message);
    const before = await test();
    await tools.edit({ path: place, edits: [{ oldText: 'a - b', newText: 'a + b' }] });
    return [before.includes('Wrong.'), (await test()).includes('Wrong.'), (await test()).includes('_KEY')];`;
  provider.call('codemode', { code });
  provider.say('Mended.');
  expect(await bench.say('Mend the sum.', id)).toMatchObject({ status: 'succeeded', outputPreview: 'Mended.' });
  expect(provider.requests.at(-1)?.messages.at(-1)?.text).toBe('[true,false,false]');
  expect(await readFile(join(projectDirectory, 'sum.mjs'), 'utf8')).toContain('a + b');
});
