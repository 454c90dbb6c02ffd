import { existsSync, readFileSync } from 'node:fs';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { join } from 'node:path';
import { dataDirectory, socketPaths } from '../contracts/paths.js';
import { beginFirstBrowser } from '../platform/first-browser.js';
import { ensureUtf8 } from '../platform/system-locale.js';

/** Whether it looks as if the main window will open: nobody runs already, nothing is locked or damaged. */
function willShowMain(directory: string): boolean {
  if ([...socketPaths(directory), join(directory, 'desktop-lock.json')].some((path) => existsSync(path))) return false;
  const settings = join(directory, 'settings.json');
  try {
    if (existsSync(settings)) JSON.parse(readFileSync(settings, 'utf8'));
    return true;
  } catch {
    return false;
  }
}

ensureUtf8(process.env);
setDefaultAutoSelectFamilyAttemptTimeout(1000); // Node gives an address 250 ms, in which far services do not answer
const directory = dataDirectory();
if (willShowMain(directory)) await beginFirstBrowser(directory, 'main').catch(() => {}); // the start tells what is wrong
await import('./run.js'); // the larger part, while the browser starts
