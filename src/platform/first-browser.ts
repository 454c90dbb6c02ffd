import { lstatSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { placeKey, windowArguments } from './blank-page.js';
import { Browser, type BrowserOptions } from './browser.js';
import { findBrowser } from './browser-program.js';
import { browserProfile, debugPort, hasDisplay, wantedMode } from './desktop-mode.js';

/** A browser needs longer to start than the application, so the first one is begun before the application is loaded. */
let first: { readonly options: string; readonly browser: Browser } | undefined;

const textOf = ({ program, profile, headless, args }: BrowserOptions) =>
  JSON.stringify([program, profile, headless, args]);

/** Of two starts in the same moment, only the one that makes this file in the profile begins a browser. */
const claimOf = (profile: string) => join(profile, 'begun');
const AHEAD_MS = 500;

/** Begins the browser with a window of this name, if nothing has to be prepared or waited for. */
export async function beginFirstBrowser(directory: string, name: string): Promise<void> {
  const mode = wantedMode();
  const profile = browserProfile(directory);
  if ((mode !== 'window' && mode !== 'headless') || !isFurnished(profile, name)) return;
  const program = await findBrowser().catch(() => undefined); // told when the window is opened
  if (!program) return;
  const headless = mode === 'headless' || !hasDisplay();
  const options = { program, profile, headless, args: windowArguments(name, debugPort()) };
  if (!claim(profile)) {
    // The start that is ahead gets the data directory, too, and nobody's browser runs into its own.
    for (const end = performance.now() + AHEAD_MS; !isTaken(profile) && performance.now() < end; ) await wait(20);
    return;
  }
  first = { options: textOf(options), browser: Browser.spawn(options) };
}

/** Goes on with the browser that was begun, if it is the one that is wanted and does not fail. */
export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const browser = await takeOrStart(options);
  rm(claimOf(options.profile), { force: true }).catch(() => {}); // while it lies there, later starts take a little longer
  return browser;
}

async function takeOrStart(options: BrowserOptions): Promise<Browser> {
  if (first?.options === textOf(options)) {
    const { browser } = first;
    first = undefined;
    const failure = browser.failure();
    options.onSpawn?.(browser);
    if ((await failure) === undefined) return browser;
  }
  await endFirstBrowser();
  return Browser.start(options);
}

/** For when it turns out that no window is to be opened. */
export async function endFirstBrowser(): Promise<void> {
  const begun = first;
  first = undefined;
  await begun?.browser.close();
}

function claim(profile: string): boolean {
  try {
    writeFileSync(claimOf(profile), '', { flag: 'wx' });
    return true;
  } catch {
    return false; // another start was quicker, or nothing can be written there
  }
}

const isTaken = (profile: string) => lstatSync(join(profile, 'SingletonLock'), { throwIfNoEntry: false }) !== undefined;

/** Whether nobody has the profile, and it knows already where the window stands and that it keeps no passwords. */
function isFurnished(profile: string, name: string): boolean {
  if (process.platform === 'win32' || isTaken(profile)) return false;
  try {
    const preferences = JSON.parse(readFileSync(join(profile, 'Default', 'Preferences'), 'utf8'));
    const place = preferences.browser.app_window_placement[placeKey(name)];
    return Boolean(place) && preferences.credentials_enable_service === false;
  } catch {
    return false; // none yet, or damaged
  }
}
