import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../tools/folder.fixture.js';
import { createReadToolDefinition } from '../tools/read.js';
import { DefaultResourceLoader } from './loader.js';
import { SettingsManager } from './settings.js';

const skill = (name: string, description: string) => `---\nname: ${name}\ndescription: ${description}\n---\nSteps`;

test('finds the skills and instructions of the user and the project', async () => {
  const folder = await testFolder({
    'agent/AGENTS.md': 'Be brief.',
    'agent/skills/mail/SKILL.md': skill('mail', 'for letters'),
    'agent/skills/more/report/SKILL.md': skill('report', 'for all'),
    'AGENTS.md': 'Not part of the project.',
    'project/.git/HEAD': '',
    'project/AGENTS.md': 'Use tabs.',
    'project/app/AGENTS.md': 'Use spaces.',
    'project/app/.pi/skills/report/SKILL.md': skill('report', 'for this project'),
    'project/app/.pi/skills/broken/SKILL.md': '---\nname: broken\n---\n',
    'project/app/extra.md': skill('extra', 'named in the settings'),
  });
  const cwd = join(folder, 'project/app');
  const settingsManager = SettingsManager.inMemory({ skills: ['extra.md'] });
  const loader = new DefaultResourceLoader({ cwd, agentDir: join(folder, 'agent'), settingsManager });
  await loader.reload();

  const { skills, diagnostics } = loader.getSkills();
  expect(skills.map(({ name, description }) => `${name} ${description}`)).toEqual([
    'report for this project',
    'extra named in the settings',
    'mail for letters',
  ]);
  expect(diagnostics.map(({ message }) => message)).toEqual([
    'the front matter needs a description.',
    expect.stringContaining('the name "report" is taken by'),
  ]);
  const prompt = loader.getSystemPrompt([createReadToolDefinition(cwd)]);
  expect(prompt).toMatch(/Be brief\.[\s\S]*Use tabs\.[\s\S]*Use spaces\.[\s\S]*- mail: for letters \(.*SKILL\.md\)/);
  expect(prompt).not.toContain('Not part of the project.');
  expect(loader.getSystemPrompt([])).not.toContain('for letters');
});

test('the hooks decide what the session gets', async () => {
  const folder = await testFolder({ 'AGENTS.md': 'from disk' });
  const loader = new DefaultResourceLoader({
    cwd: folder,
    agentDir: folder,
    discover: false,
    contextFiles: (found) => [...found, { path: '/agent/AGENTS.md', content: 'from the snapshot' }],
    systemPrompt: () => 'You are the gardener.',
    extensionFactories: [
      function broken() {
        throw new Error('no key');
      },
      (api) => void api.on('context', () => ({ messages: [] })),
    ],
  });
  await loader.reload();
  const prompt = loader.getSystemPrompt([]);
  expect(prompt).toMatch(/^You are the gardener\./);
  expect(prompt).toContain('from the snapshot');
  expect(prompt).not.toContain('from disk');

  const { runner, errors } = loader.getExtensions();
  expect(errors).toEqual([{ path: 'broken', error: 'no key' }]);
  const message = { role: 'user' as const, content: '', timestamp: 0 };
  expect(await runner.emit('context', { messages: [message] })).toEqual({ messages: [] });
});
