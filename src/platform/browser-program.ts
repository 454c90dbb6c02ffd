import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { CodedError } from '../kernel/errors.js';
import linuxBrowsers from './linux-browsers.json' with { type: 'json' };

const programFiles = [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA];
const onWindows = (...path: string[]) => programFiles.flatMap((folder) => (folder ? [join(folder, ...path)] : []));

/** Where Chrome, Edge, Chromium and Brave are usually installed, in the order in which they are taken. */
const usualPlaces: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: linuxBrowsers.flatMap((name) => [`/usr/bin/${name}`, `/snap/bin/${name}`]),
  darwin: ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'].flatMap((name) =>
    ['/', homedir()].map((place) => join(place, 'Applications', `${name}.app`, 'Contents', 'MacOS', name)),
  ),
  win32: [
    ...onWindows('Google', 'Chrome', 'Application', 'chrome.exe'),
    ...onWindows('Microsoft', 'Edge', 'Application', 'msedge.exe'),
    ...onWindows('Chromium', 'Application', 'chrome.exe'),
    ...onWindows('BraveSoftware', 'Brave-Browser', 'Application', 'brave.exe'),
  ],
};

/** The installer that a system has tells what its user can do. Ubuntu has "chromium" as a snap only, which may do less. */
const installers: readonly (readonly [program: string, advice: string])[] = [
  ['/usr/bin/snap', 'Install Chrome from google.com/chrome.'],
  ['/usr/bin/apt', 'Install one with: sudo apt install chromium'],
  ['/usr/bin/dnf', 'Install one with: sudo dnf install chromium'],
  ['/usr/bin/pacman', 'Install one with: sudo pacman -S chromium'],
  ['/usr/bin/zypper', 'Install one with: sudo zypper install chromium'],
  ['/opt/homebrew/bin/brew', 'Install one with: brew install --cask google-chrome'],
  ['/usr/local/bin/brew', 'Install one with: brew install --cask google-chrome'],
];

export class BrowserMissing extends CodedError<'browser-missing'> {}

/** The browser that RURAVO_BROWSER names, else all in the order in which they are taken. */
const installed = (chosen = process.env.RURAVO_BROWSER, places = usualPlaces[process.platform] ?? []): string[] =>
  (chosen ? [chosen] : places).filter(isProgram);

/** The browsers that can show the windows. */
export function findBrowsers(...[chosen = process.env.RURAVO_BROWSER, places]: Parameters<typeof installed>) {
  const [first, ...others] = installed(chosen, places);
  if (first) return [first, ...others] as const;
  const reason = chosen
    ? `RURAVO_BROWSER names ${chosen}, which is not a program.`
    : `The windows need Chrome, Edge, Chromium or Brave, and none is installed. ${advice()}`;
  throw new BrowserMissing('browser-missing', reason);
}

export const findBrowser = async (): Promise<string> => findBrowsers()[0];

/** Starts the first browser that can be: one may be damaged, or forbidden to listen to us. Else tells what is wrong with it. */
export async function startAny<Started>(
  start: (program: string) => Promise<Started>,
  [first, ...others]: readonly [string, ...string[]] = findBrowsers(),
): Promise<Started> {
  try {
    return await start(first);
  } catch (reason) {
    for (const program of others) {
      const started = await start(program).catch(() => undefined);
      if (started) return started;
    }
    throw reason;
  }
}

/** Where a browser writes that is a snap, as on Ubuntu: not into hidden folders, nor into the temporary one of others. */
export function snapFolder([program = ''] = installed()): string | undefined {
  const [, name] = /^\/snap\/bin\/(.+)/.exec(program) ?? [];
  return name && join(homedir(), 'snap', name, 'common');
}

const advice = (): string =>
  installers.find(([program]) => isProgram(program))?.[1] ??
  'Install one of them, or name its program in RURAVO_BROWSER.';

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
