import { APPLICATION_NAME } from '../contracts/application.js';
import { Refusal } from '../contracts/operation.js';
import { dataDirectory, socketPath } from '../contracts/paths.js';
import { Disposal } from '../kernel/disposal.js';
import { OwnerRunning } from './listen-alone.js';
import { quit, quitOnSignals } from './quit.js';
import { showRunning } from './second-start.js';
import { start } from './start.js';
import { StartError } from './start-error.js';

const directory = dataDirectory();
const parts = new Disposal();
quitOnSignals(parts);
try {
  await start(directory, parts);
  console.log(`${APPLICATION_NAME} is running with the data in ${directory}. Press Ctrl+C to quit.`);
} catch (error) {
  if (error instanceof StartError && error.cause instanceof OwnerRunning) {
    await showRunning(socketPath(directory));
    console.log(`${APPLICATION_NAME} is already running with the data in ${directory}.`);
    await quit(parts);
  }
  console.error(lineOf(error));
  await quit(parts, 1);
}

function lineOf(error: unknown): string {
  const reasons = [error instanceof StartError ? error.message : `Cannot start ${APPLICATION_NAME}: ${error}`];
  let cause = error instanceof Error ? error.cause : undefined;
  while (cause instanceof Error) {
    reasons.push(cause.message);
    cause = cause instanceof Refusal ? cause.cause : undefined; // what lies below others is for programmers
  }
  return reasons.join(' ').replace(/\s+/g, ' ');
}
