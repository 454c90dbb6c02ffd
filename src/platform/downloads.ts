import { homedir } from 'node:os';
import { join } from 'node:path';
import { readRegularFile } from '../kernel/regular-file.js';

/** The folder in which the user's downloads arrive. Linux desktops name it in the user's language. */
export async function downloadsFolder(): Promise<string> {
  const usual = join(homedir(), 'Downloads');
  if (process.platform !== 'linux') return usual;
  const folder = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  const file = await readRegularFile(join(folder, 'user-dirs.dirs'), 2 ** 16).catch(() => undefined);
  const text = file?.bytes.toString('utf8') ?? ''; // a user without such folders
  const [, named] = /^\s*XDG_DOWNLOAD_DIR="(.+)"/m.exec(text) ?? [];
  return named?.replace(/^\$HOME\b/, homedir()) ?? usual;
}
