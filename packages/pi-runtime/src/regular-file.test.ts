import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readModelsFile } from './models/models-file.js';
import { findContextFiles } from './resources/context-files.js';
import { findSkills } from './resources/skills.js';
import { SessionManager } from './session/manager.js';
import { testFolder } from './tools/folder.fixture.js';

test.each<[name: string, read: (folder: string, path: string) => unknown]>([
  ['models.json', (_folder, path) => readModelsFile(path)],
  ['AGENTS.md', (folder) => findContextFiles(folder, folder)],
  ['session_a.jsonl', async (_folder, path) => SessionManager.open(path)],
  [
    'skills/SKILL.md',
    async (folder) => {
      const { diagnostics } = await findSkills([{ path: join(folder, 'skills'), scope: 'user' }]);
      throw new Error(diagnostics[0]?.message);
    },
  ],
])('a pipe in the place of %s is refused and keeps nobody waiting', async (name, read) => {
  const folder = await testFolder();
  mkdirSync(join(folder, 'skills'));
  const path = join(folder, name);
  execFileSync('mkfifo', [path]);
  await expect(read(folder, path)).rejects.toThrow(/regular file|cannot be read/);
});
