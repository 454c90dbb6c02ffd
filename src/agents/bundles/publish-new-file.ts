import { link, open, rm } from 'node:fs/promises';
import { moveOver } from '../../kernel/atomic-file.js';
import { failedWith } from '../../kernel/errors.js';

/** Gives a finished file its name. Fails with EEXIST when something has it already; nothing is ever replaced. */
export async function publishNewFile(staged: string, path: string, makeLink = link): Promise<void> {
  try {
    await makeLink(staged, path);
  } catch (error) {
    if (failedWith(error, 'EEXIST')) throw error;
    await takeName(staged, path); // most memory sticks have no hard links
  }
}

/** An empty file holds the place for the moment that the move takes. */
async function takeName(staged: string, path: string): Promise<void> {
  await (await open(path, 'wx', 0o600)).close();
  try {
    await moveOver(staged, path);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}
