import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folder in which the user's downloads arrive. Linux desktops name it in the user's language. */
export async function downloadsFolder(): Promise<string> {
  const usual = join(homedir(), 'Downloads');
  if (process.platform !== 'linux') return usual;
  const folder = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  const text = await readFile(join(folder, 'user-dirs.dirs'), 'utf8').catch(() => ''); // a user without such folders
  const [, named] = /^\s*XDG_DOWNLOAD_DIR="(.+)"/m.exec(text) ?? [];
  return named?.replace(/^\$HOME\b/, homedir()) ?? usual;
}
