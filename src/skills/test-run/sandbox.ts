import { mkdtemp, realpath, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeFolder } from '../../kernel/make-folder.js';
import { managedPath } from '../../kernel/managed-path.js';
import { removeTree } from '../../kernel/remove-tree.js';
import type { SkillFiles } from '../library/skill-files.js';

/** Gives a task a folder of its own that has the files of a skill, in its root and where an agent's resources are. */
export async function inSandbox<Result>(
  skillId: string,
  files: SkillFiles,
  task: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'ruravo-skill-test-')));
  try {
    for (const [path, text] of files) {
      for (const place of [path, `resources/skills/library-${skillId}/${path}`]) {
        await writeFile(await managedPath(folder, place, true), text, { mode: 0o600 });
      }
    }
    await makeFolder(join(folder, 'work'));
    return await task(folder);
  } finally {
    await removeTree(folder).catch(() => {}); // the result counts, and the system empties this place
  }
}
