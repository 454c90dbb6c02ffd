import { setTimeout as wait } from 'node:timers/promises';
import { APPLICATION_NAME } from '../contracts/application.js';
import { dataDirectory, socketPaths } from '../contracts/paths.js';
import { Disposal } from '../kernel/disposal.js';
import { wantedMode } from '../platform/desktop-mode.js';
import { endFirstBrowser } from '../platform/first-browser.js';
import { showError } from '../platform/open-desktop.js';
import { OwnerRunning } from './endpoint.js';
import { closeParts, quit, quitOnSignals } from './quit.js';
import { showRunning } from './second-start.js';
import { start } from './start.js';
import { StartError } from './start-error.js';
import { outliveUnreadableMessages } from './unreadable-messages.js';

/** The longest that quitting takes. */
const ENDING_MS = 10_000;

const directory = dataDirectory();
const parts = new Disposal();
quitOnSignals(parts);
outliveUnreadableMessages();
for (const limit = performance.now() + ENDING_MS; ; await wait(50)) {
  try {
    await start(directory, parts);
    console.log(`${APPLICATION_NAME} is running with the data in ${directory}. Press Ctrl+C to quit.`);
    break;
  } catch (error) {
    await endFirstBrowser(); // its window would stay empty
    if (error instanceof StartError && error.cause instanceof OwnerRunning) {
      const running = await showRunning(socketPaths(directory));
      if (!running && performance.now() < limit) continue; // the former application is ending
      console.log(`${APPLICATION_NAME} is already running with the data in ${directory}.`);
      if (running?.obstacle && wantedMode() !== 'off') console.log(`Its window does not open: ${running.obstacle}`);
      if (running?.isOutdated) console.log('It was started before the last update. Quit it, then start again.');
      await quit(parts);
    }
    const { message, title, text } = error instanceof StartError ? error : new StartError('other', error);
    console.error(message.replace(/\s+/g, ' '));
    await closeParts(parts); // first, since the user may leave the box open and start again
    await showError(title, text);
    await quit(parts, 1);
  }
}
