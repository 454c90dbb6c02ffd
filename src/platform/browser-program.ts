import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { CodedError } from '../kernel/errors.js';
import linuxBrowsers from './linux-browsers.json' with { type: 'json' };

/** In threads, Node tells the case of these names apart even on Windows, which writes them as it likes. */
const variable = (name: string) => Object.entries(process.env).find(([key]) => key.toUpperCase() === name)?.[1];
const programFiles = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map(variable);
const onWindows = (...path: string[]) => programFiles.flatMap((folder) => (folder ? [join(folder, ...path)] : []));

/** Where Chrome, Edge, Chromium and Brave are usually installed, in the order in which they are taken. */
const usualPlaces: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: linuxBrowsers.map((name) => `/usr/bin/${name}`),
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

/** The installer that a system has tells which command its user knows. */
const installers: readonly (readonly [program: string, command: string])[] = [
  ['/usr/bin/apt', 'sudo apt install chromium'],
  ['/usr/bin/dnf', 'sudo dnf install chromium'],
  ['/usr/bin/pacman', 'sudo pacman -S chromium'],
  ['/usr/bin/zypper', 'sudo zypper install chromium'],
  ['/opt/homebrew/bin/brew', 'brew install --cask google-chrome'],
  ['/usr/local/bin/brew', 'brew install --cask google-chrome'],
];

export class BrowserMissing extends CodedError<'browser-missing'> {}

/** The browser that shows the windows: the one that RURAVO_BROWSER names, else the first that is installed. */
export async function findBrowser(chosen = process.env.RURAVO_BROWSER, places = usualPlaces[process.platform]) {
  if (chosen) {
    if (await isProgram(chosen)) return chosen;
    throw new BrowserMissing('browser-missing', `RURAVO_BROWSER names ${chosen}, which is not a program.`);
  }
  for (const place of places ?? []) if (await isProgram(place)) return place;
  throw new BrowserMissing(
    'browser-missing',
    `The windows need Chrome, Edge, Chromium or Brave, and none is installed. ${await advice()}`,
  );
}

async function advice(): Promise<string> {
  for (const [program, command] of installers) if (await isProgram(program)) return `Install one with: ${command}`;
  return 'Install one of them, or name its program in RURAVO_BROWSER.';
}

const isProgram = (path: string): Promise<boolean> =>
  access(path, constants.X_OK).then(
    () => true,
    () => false,
  );
