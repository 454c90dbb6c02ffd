import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { sampleAgent } from './agent.fixture.js';
import { createRuravoResourceLoader } from './resource-loader.js';

const folder = await mkdtemp(join(tmpdir(), 'ulmira-plugin-'));
afterAll(() => rm(folder, { recursive: true }));

const tool = (name: string) =>
  `export default (session) => session.registerTool({ name: '${name}', label: '', description: '', parameters: {}, execute() {} });`;
const skill = (name: string) => `---\nname: ${name}\ndescription: about ${name}\n---\n`;

test('a plug-in brings tools and skills; what is broken in it is named and left out', async () => {
  const files = {
    'package.json': '{"type":"module"}',
    'extensions/one.js': tool('one'),
    'extensions/two/index.js': tool('two'),
    'extensions/two/helper.js': 'throw new Error("not an extension")',
    'extensions/broken.js': 'export const name = 1;',
    'extensions/one.d.ts': '',
    'skills/weather/SKILL.md': skill('weather'),
    'skills/letters/SKILL.md': skill('club-letters'),
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  const context = { ...sampleAgent, sharedPiPackages: [folder, join(folder, 'gone')] };
  const loader = await createRuravoResourceLoader({ cwd: context.cwd, agentDir: '/data/pi/agent', context });
  const { runner, errors } = loader.getExtensions();
  expect(runner.tools.map(({ name }) => name)).toEqual(['one', 'two']);
  expect(errors).toEqual([
    { path: join(folder, 'extensions/broken.js'), error: 'Its default export must be an ExtensionFactory.' },
  ]);
  expect(loader.getSkills().skills.map(({ name, baseDir }) => [name, baseDir])).toEqual([
    ['club-letters', `${context.resourceDirectory}/skills/letters`],
    ['weather', join(folder, 'skills/weather')],
  ]);
});
