import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** What the device tool finds at the vopra service. */
export interface TorvekWorld {
  /** The passwords of the accounts. */
  readonly accounts: Readonly<Record<string, string>>;
  readonly mustChangePassword: boolean;
  readonly isReachable: boolean;
  /** By the first two words of a command, such as "device list". Whatever is no text is written as JSON. */
  readonly answers: Readonly<Record<string, unknown>>;
  /** Longer answers are kept by the tool and fetched in slices. */
  readonly keepsAbove: number;
  /** How many milliseconds a command takes, by its first word. */
  readonly waits: Readonly<Record<string, number>>;
  /** Signals that ask it to end are ignored. */
  readonly isStubborn: boolean;
}

const usual: TorvekWorld = {
  accounts: { admin: 'secret' },
  mustChangePassword: false,
  isReachable: true,
  answers: { 'device list': [], 'topology show': {}, 'syslog list': [] },
  keepsAbove: 100_000,
  waits: {},
  isStubborn: false,
};

export interface TorvekCommand {
  readonly args: readonly string[];
  readonly pid: number;
  /** The names of the variables that it was given. */
  readonly environment: readonly string[];
}

/** Puts a stand-in for the device tool into a folder of its own. */
export async function installTorvek(world: Partial<TorvekWorld> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'torvek-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'torvek.mjs');
  const source = await readFile(new URL('torvek.mjs', import.meta.url), 'utf8');
  await writeFile(path, `#!${process.execPath}\n${source}`, { mode: 0o755 });
  let current = { ...usual, ...world };
  const change = async (changes: Partial<TorvekWorld>) => {
    current = { ...current, ...changes };
    await writeFile(join(folder, 'world.json'), JSON.stringify(current));
  };
  await change({});
  return {
    path,
    folder,
    change,
    /** All that it was asked, in this order. */
    async commands(): Promise<TorvekCommand[]> {
      const lines = await readFile(join(folder, 'commands.jsonl'), 'utf8').catch(() => '');
      return lines.split('\n').flatMap((line) => (line ? [JSON.parse(line)] : []));
    },
  };
}
