import { readFile, stat, writeFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { testLibrary } from '../skills.fixture.js';
import { LibraryFile } from './library-file.js';
import { unpackFiles } from './skill-files.js';

vi.mock('node:fs/promises', { spy: true });

test('a reading that failed is tried again, although the file is the same', async () => {
  const { path, addSkill } = await testLibrary();
  const { id } = await addSkill('a');
  const file = new LibraryFile(path);
  vi.mocked(stat).mockRejectedValueOnce(new Error('EMFILE: too many open files'));
  await expect(file.read()).rejects.toThrow('EMFILE');
  expect(await file.read()).toMatchObject([{ id }]);
});

test('texts come back as they were, also from a file that somebody has laid out anew', async () => {
  const { path, addSkill } = await testLibrary();
  const files = { 'a.json': '[{"é\\":"}]"}]\\', b: '{"' };
  await addSkill('a', files);
  await addSkill('b');
  const skills = await new LibraryFile(path).read();
  const [packed] = skills.map(({ contents }) => contents[0]?.[1]);
  expect(Object.fromEntries(unpackFiles(packed ?? new Uint8Array()))).toMatchObject(files);
  await writeFile(path, JSON.stringify(JSON.parse(await readFile(path, 'utf8')), null, 2));
  expect(await new LibraryFile(path).read()).toEqual(skills);
});
