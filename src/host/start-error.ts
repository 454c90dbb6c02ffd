import { defaultBrand } from '../contracts/application.js';
import { Refusal } from '../contracts/operation.js';
import { storageFault } from '../kernel/storage-fault.js';

/** Why the application does not start. The language may be what could not be read, so these are in English only. */
const startErrors = {
  folder: {
    title: `Cannot start ${defaultBrand}`,
    text: 'The folder for its data cannot be used. Allow writing there, or name another folder in RURAVO_DATA_DIR.',
  },
  endpoint: {
    title: `Cannot start ${defaultBrand}`,
    text: 'Another application owner is running or the local operation endpoint is unavailable.',
  },
  settings: {
    title: 'Cannot open saved settings',
    text: 'The settings file could not be loaded. Restore or repair it before reopening. It has not been overwritten.',
  },
  signIns: {
    title: 'Cannot open saved connection progress',
    text: 'Connection progress could not be recovered. Repair the saved state before reopening.',
  },
  lock: {
    title: 'Cannot load application lock',
    text: 'Restore desktop-lock.json from backup before reopening. Saved data has not been changed.',
  },
  // Of these, the cause says what the user can do.
  agents: { title: 'Cannot open the Agents of the workspace' },
  other: { title: `Cannot start ${defaultBrand}` },
} satisfies Record<string, { title: string; text?: string }>;

/** Ends the start, since a part did not open that the application cannot do without. */
export class StartError extends Error {
  override readonly name = 'StartError';
  readonly title: string;
  /** What the user can do. The message adds what was wrong, for whoever mends it. */
  readonly text: string;

  constructor(part: keyof typeof startErrors, cause: unknown) {
    const { title, text }: { title: string; text?: string } = startErrors[part];
    const reasons = reasonsOf(cause);
    super(`${title}: ${text ? `${text} ${reasons}` : reasons}`, { cause });
    this.title = title;
    this.text = text ? `${text}\n\n${reasons}` : reasons;
  }
}

function reasonsOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  if (error instanceof Refusal && error.cause) return `${error.message} ${reasonsOf(error.cause)}`;
  return storageFault(error) ?? error.message; // what lies below other errors is for programmers
}

/** For `catch`: `await store.load().catch(cannotStartWithout('settings'))`. */
export const cannotStartWithout = (part: keyof typeof startErrors) => (cause: unknown) => {
  throw new StartError(part, cause);
};
