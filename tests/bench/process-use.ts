import { spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

const WATCHED_MS = 5_000;

/** What a process takes while nobody asks it anything; without one, an empty Node. Only Linux tells. */
export async function processUse(pid?: number): Promise<string> {
  if (process.platform !== 'linux') return 'unknown';
  const empty = pid === undefined ? spawn(process.execPath, ['-e', 'setInterval(() => {}, 1e6)']) : undefined;
  const folder = `/proc/${pid ?? empty?.pid}`;
  /** In hundredths of a second. */
  const used = async () => {
    const [, , , , , , , , , , , , , user, system] = (await readFile(`${folder}/stat`, 'utf8')).split(' ');
    return Number(user) + Number(system);
  };
  await wait(1_000);
  const before = await used();
  await wait(WATCHED_MS);
  const percent = (((await used()) - before) * 1_000) / WATCHED_MS;
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(await readFile(`${folder}/status`, 'utf8')) ?? [];
  empty?.kill();
  return `${(Number(kilobytes) / 1_024).toFixed(0)} MB, ${percent.toFixed(1)} % of a core`;
}
