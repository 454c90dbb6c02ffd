import { APPLICATION_NAME } from '../contracts/application.js';

const messages = {
  endpoint: `Cannot start ${APPLICATION_NAME}: Another application owner is running or the local operation endpoint is unavailable.`,
  settings:
    'Cannot open saved settings: The settings file could not be loaded. Restore or repair it before reopening. It has not been overwritten.',
  agents: 'Cannot open the Agents of the workspace: Repair what is named here before reopening.',
};

/** Ends the start, since a part did not open that the application cannot do without. The cause is for whoever mends it. */
export class StartError extends Error {
  override readonly name = 'StartError';
  constructor(part: keyof typeof messages, cause: unknown) {
    super(messages[part], { cause });
  }
}

/** For `catch`: `await store.load().catch(cannotStartWithout('settings'))`. */
export const cannotStartWithout = (part: keyof typeof messages) => (cause: unknown) => {
  throw new StartError(part, cause);
};
