import { appendFile, mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { skillText, testLibrary } from '../skills.fixture.js';
import { EditCopies } from './edit-copies.js';

vi.mock('node:fs/promises', { spy: true });

test('a skill is changed in a folder that keeps what the user did there', async () => {
  const { addSkill, library, imports, path } = await testLibrary();
  const copies = new EditCopies(join(dirname(path), 'edits'), library, imports);
  const { id, versions } = await addSkill('a', { 's/x.sh': 'ls', 'notes.md': 'Old.' });
  const version = versions[0]?.version ?? '';
  const copy = await copies.prepare(id, version);
  expect(copy).toEqual({ path: join(dirname(path), 'edits', id, version), version });
  expect((await copies.save(id, version)).versions).toHaveLength(1);

  await writeFile(join(copy.path, 'notes.md'), 'New.');
  await writeFile(join(copy.path, 'more.md'), 'More.');
  await rm(join(copy.path, 's/x.sh'));
  await mkdir(join(copy.path, '.git'));
  await copies.prepare(id, version);
  expect(await readFile(join(copy.path, 'notes.md'), 'utf8')).toBe('New.');
  const saved = await copies.save(id, version);
  expect(saved.versions.map(({ files, source }) => [files, source])).toEqual([
    [3, ''],
    [4, copy.path],
  ]);
  for (const change of ['prepare', 'save'] as const) {
    await expect(copies[change](id, version)).rejects.toThrow(
      /^Skill changed\. Refresh before (editing|saving edits)\.$/,
    );
  }
});

test('an edited copy follows the rules of every import', async () => {
  const { addSkill, library, imports, path } = await testLibrary();
  const copies = new EditCopies(join(dirname(path), 'edits'), library, imports);
  const { id, versions } = await addSkill('a');
  const version = versions[0]?.version ?? '';
  await expect(copies.save(id, version)).rejects.toThrow('There is nothing at');
  const copy = await copies.prepare(id, version);
  await writeFile(join(copy.path, 'SKILL.md'), skillText('a b'));
  await expect(copies.save(id, version)).rejects.toThrow('Skill name must use letters');
  await symlink('/etc', join(copy.path, 'etc'));
  await expect(copies.save(id, version)).rejects.toThrow('Skill folders must not contain symbolic links.');
  expect(await library.listAll()).toHaveLength(1);
});

test('a copy that a full disk has cut off holds no half texts', async () => {
  const { addSkill, library, imports, path } = await testLibrary();
  const copies = new EditCopies(join(dirname(path), 'edits'), library, imports);
  const { id, versions } = await addSkill('a');
  const version = versions[0]?.version ?? '';
  vi.mocked(writeFile).mockImplementationOnce(async (file, text) => {
    await appendFile(String(file), String(text).slice(0, -4));
    throw new Error('ENOSPC: no space left on device, write');
  });
  await expect(copies.prepare(id, version)).rejects.toThrow('ENOSPC');
  await copies.prepare(id, version);
  expect((await copies.save(id, version)).versions).toHaveLength(1);
});
