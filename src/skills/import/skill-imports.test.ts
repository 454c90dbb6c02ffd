import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { folderOf, skillText, testLibrary } from '../skills.fixture.js';
import type { ImportRequest } from './skill-imports.js';

const credentialId = '1b4e28ba-2fa1-41d2-883f-0016d3cca427';
const long = `${skillText('manual')}${'# Part\n\nWords.\n\n'.repeat(250)}`;

test.each<[string, Record<string, string>, string, Partial<ImportRequest>, object]>([
  [
    'a skill folder',
    { 'SKILL.md': skillText('a'), 's/x.sh': 'ls', '.git/x': '\0', 's/node_modules/x': '\0', 's/.DS_Store': '\0' },
    '',
    {},
    { files: 2, name: 'a' },
  ],
  ['a folder with one manual', { 'README.md': '# Guide\n' }, '', {}, { method: 'document', files: 3, name: 'guide' }],
  [
    'a short skill file',
    { 'SKILL.md': skillText('b') },
    'SKILL.md',
    { name: 'New Name' },
    { files: 1, name: 'new-name' },
  ],
  ['a skill as long as a manual', { 'SKILL.md': long }, '', {}, { method: 'document', name: 'manual' }],
  [
    'an interface',
    { 'api.json': '{"openapi":"3.1.0","info":{"title":"T"},"paths":{}}' },
    'api.json',
    { method: 'folder' },
    { method: 'folder', name: 't' },
  ],
  [
    'pasted text',
    {},
    'nowhere',
    { content: '# Pasted', credentialId },
    { method: 'document', name: 'pasted', credentialId },
  ],
])('imports %s', async (_case, files, path, more, expected) => {
  const { imports, library } = await testLibrary();
  const source = join(await folderOf(files), path);
  const { versions, ...skill } = await imports.import({ source, ...more });
  expect({ method: 'folder', ...skill, ...versions[0] }).toMatchObject({ method: 'folder', source, ...expected });
  const { latest } = await library.inspect(skill.id);
  expect((await library.read(skill.id, latest.version)).content).toContain(`name: ${latest.name}\n`);
});

const files = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [`f${index}`, 'x']));

test.each<[string, Record<string, string | Uint8Array>, string]>([
  ['too many files', { 'SKILL.md': skillText('a'), ...files(128) }, 'Skill exceeds 128 files or 4 MiB.'],
  ['a name in another alphabet', { 'SKILL.md': skillText('a'), 'é.md': '' }, 'Unsupported skill filename.'],
  ['a binary file', { 'SKILL.md': skillText('a'), x: '\0' }, 'Binary skill files are not supported.'],
  ['another encoding', { 'SKILL.md': skillText('a'), x: new Uint8Array([0xff]) }, 'x is not valid UTF-8.'],
  ['no skill file', { 'a.md': '', 'b.md': '' }, 'Choose a skill folder containing SKILL.md at its root.'],
  [
    'a skill without description',
    { 'SKILL.md': '# Hi' },
    'Skill SKILL.md requires string name and description frontmatter.',
  ],
  [
    'a name with blanks',
    { 'SKILL.md': skillText('a b') },
    'Skill name must use letters, numbers, hyphens or underscores.',
  ],
])('refuses %s', async (_case, content, refusal) => {
  const { imports, library } = await testLibrary();
  await expect(imports.import({ source: await folderOf(content) })).rejects.toThrow(refusal);
  expect(await library.listAll()).toEqual([]);
});

test.each([
  ['http://example.com/SKILL.md', 'Use a public HTTPS SKILL.md or documentation URL'],
  ['https://user@example.com/SKILL.md', 'Use a public HTTPS SKILL.md or documentation URL'],
  ['notes.md', 'Invalid URL'],
  ['cli:', 'Specify a CLI executable after cli:, for example cli:gh.'],
  ['cli:no-such-program', 'Could not read CLI help within 15 seconds.'],
])('refuses %s', async (source, refusal) => {
  const { imports } = await testLibrary();
  await expect(imports.import({ source })).rejects.toThrow(refusal);
});

test('follows no link', async () => {
  const { imports } = await testLibrary();
  const folder = await folderOf({ 'SKILL.md': skillText('a') });
  await symlink(folder, join(folder, 'loop'));
  for (const source of [folder, join(folder, 'loop')]) {
    await expect(imports.import({ source })).rejects.toThrow('Skill folders must not contain symbolic links.');
  }
});

test('the same files are one skill, and other files a new version of the skill that is named', async () => {
  const { imports, library } = await testLibrary();
  const source = await folderOf({ 'SKILL.md': skillText('a') });
  const [first, second] = await Promise.all([imports.import({ source }), imports.import({ source })]);
  expect(second).toEqual(first);
  const old = first.versions[0]?.version;

  await writeFile(join(source, 'more.md'), 'More.');
  const update = { source, id: first.id };
  await expect(imports.import(update)).rejects.toThrow('Skill changed. Refresh before importing an update.');
  const updated = await imports.import({ ...update, expectedVersion: old });
  expect(updated.versions.map(({ files, name }) => [files, name])).toEqual([
    [1, ''],
    [2, 'a'],
  ]);

  await writeFile(join(source, 'SKILL.md'), skillText('a'));
  const again = await imports.import({ source: await folderOf({ 'SKILL.md': skillText('a') }), credentialId });
  expect(again).toEqual({ ...updated, credentialId });
  expect(await library.listAll()).toHaveLength(1);
});

test('a description is written from what is known, and only for what was compiled', async () => {
  const { imports } = await testLibrary();
  const describe = async (skill: object) => JSON.stringify(skill);
  const source = await folderOf({ 'a.md': '# Guide' });
  const described = await imports.import({ source, describe, description: ' For me. ' });
  expect(described.versions[0]?.description).toContain(
    `{"name":"guide","method":"document","source":"${source}","userDescription":"For me.","currentDescription":"Guide`,
  );
  const plain = await imports.import({ source: await folderOf({ 'SKILL.md': skillText('a') }), describe });
  expect(plain.versions[0]?.description).toBe('What a does.');
});
