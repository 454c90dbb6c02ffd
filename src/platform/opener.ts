import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname, isAbsolute } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { isOfficePath } from '../contracts/outputs/output-result.js';
import { CodedError } from '../kernel/errors.js';
import { runProgram } from '../kernel/run-program.js';
import { windowsProgram } from '../kernel/windows-program.js';
import { Bus } from './bus.js';

/** Opening is handed over to the system; an error comes at once or not at all. */
const PATIENCE_MS = 2_000;

/** Opens a file with the application that the user has for it. */
export async function openFile(path: string): Promise<void> {
  absolute(path);
  if (isOfficePath(path) && !(await hasProgram(path))) throw notOpened(path);
  await start(path);
}

/** Where a Linux desktop has none, it gives the path to a browser, which can do nothing with it. */
async function hasProgram(path: string): Promise<boolean> {
  const query = async (...args: string[]) => {
    const limits = { timeoutMs: 10_000, maxBytes: 4_096 };
    const { stdout } = await runProgram('xdg-mime', { args: ['query', ...args], env: process.env, ...limits });
    return stdout.toString().trim();
  };
  try {
    return (await query('default', await query('filetype', path))) !== '';
  } catch {
    return true; // another system, or a desktop that cannot tell
  }
}

/** Each system's own editor. Where it stands alone, no application may be there for Markdown. */
const editors: Partial<Record<NodeJS.Platform, (path: string) => readonly [string, ...string[]]>> = {
  darwin: (path) => ['/usr/bin/open', '-t', path],
  win32: (path) => [windowsProgram('notepad.exe'), path],
};

/** Opens a text with the application that the user has for it, else in the system's own editor. */
export async function editText(path: string, system: NodeJS.Platform = process.platform): Promise<void> {
  try {
    await openFile(path);
  } catch (error) {
    const [editor, ...args] = editors[system]?.(path) ?? [];
    if (!editor) throw error;
    await exited(spawn(editor, args, { stdio: 'ignore' }), path);
  }
}

/** Opens a web page in the user's browser. Other addresses could start programs and are refused. */
export async function openWebPage(address: string): Promise<void> {
  const { href, protocol } = new URL(address);
  if (!['http:', 'https:'].includes(protocol)) throw new CodedError('refused', `${protocol} is no web address.`);
  await start(href);
}

/** Shows a file in the file manager, selected where the system can do that. */
export async function revealFile(path: string): Promise<void> {
  absolute(path);
  if (process.platform === 'darwin') await exited(spawn('open', ['-R', path], { stdio: 'ignore' }), path);
  else if (process.platform === 'win32') {
    // Explorer reads its command line in its own way, and ends with 1 when all went well.
    const options = { stdio: 'ignore', windowsVerbatimArguments: true } as const;
    spawn(windowsProgram('explorer.exe'), [`/select,"${path}"`], options).on('error', () => {});
  } else if (!(await select(path))) {
    const folder = dirname(path);
    if (!(await hasProgram(folder))) throw notOpened(folder);
    await start(folder);
  }
}

const fileManager = {
  destination: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};

async function select(path: string): Promise<boolean> {
  const bus = await Bus.session();
  const body = [[pathToFileURL(path).href], ''];
  const shown = bus?.call({ ...fileManager, member: 'ShowItems', signature: 'ass', body }).then(
    () => true,
    () => false, // no file manager that selects
  );
  const done = (await shown) ?? false;
  bus?.close();
  return done;
}

/** A name that begins with "-" would be read as an option; a whole path never does. */
function absolute(path: string): string {
  if (!isAbsolute(path)) throw new CodedError('refused', `${path} is not a whole path.`);
  return path;
}

async function start(target: string): Promise<void> {
  const { default: open } = await import('open');
  await exited(await open(target), target);
}

async function exited(child: ReturnType<typeof spawn>, target: string): Promise<void> {
  const ended = child.exitCode === null ? once(child, 'exit') : [child.exitCode];
  const [code] = await Promise.race([ended, wait(PATIENCE_MS, [0], { ref: false })]);
  if (code !== 0) throw notOpened(target);
}

const notOpened = (target: string) => new CodedError('not-opened', `The system could not open ${target}.`);
