import { APPLICATION_NAME } from '../contracts/application.js';
import { dataDirectory, socketPaths } from '../contracts/paths.js';
import { Disposal } from '../kernel/disposal.js';
import { showError } from '../platform/open-desktop.js';
import { OwnerRunning } from './endpoint.js';
import { closeParts, quit, quitOnSignals } from './quit.js';
import { showRunning } from './second-start.js';
import { start } from './start.js';
import { StartError } from './start-error.js';
import { outliveUnreadableMessages } from './unreadable-messages.js';

const directory = dataDirectory();
const parts = new Disposal();
quitOnSignals(parts);
outliveUnreadableMessages();
try {
  await start(directory, parts);
  console.log(`${APPLICATION_NAME} is running with the data in ${directory}. Press Ctrl+C to quit.`);
} catch (error) {
  if (error instanceof StartError && error.cause instanceof OwnerRunning) {
    const { isOutdated } = await showRunning(socketPaths(directory));
    console.log(`${APPLICATION_NAME} is already running with the data in ${directory}.`);
    if (isOutdated) console.log('It was started before the last update. Quit it, then start again.');
    await quit(parts);
  }
  const { message, title, text } = error instanceof StartError ? error : new StartError('other', error);
  console.error(message.replace(/\s+/g, ' '));
  await closeParts(parts); // first, since the user may leave the box open and start again
  await showError(title, text);
  await quit(parts, 1);
}
