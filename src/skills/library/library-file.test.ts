import { stat } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { testLibrary } from '../skills.fixture.js';
import { LibraryFile } from './library-file.js';

vi.mock('node:fs/promises', { spy: true });

test('a reading that failed is tried again, although the file is the same', async () => {
  const { path, addSkill } = await testLibrary();
  const { id } = await addSkill('a');
  const file = new LibraryFile(path);
  vi.mocked(stat).mockRejectedValueOnce(new Error('EMFILE: too many open files'));
  await expect(file.read()).rejects.toThrow('EMFILE');
  expect(await file.read()).toMatchObject([{ id }]);
});
