import type { ExtensionInterface } from '@ulmira/pi-runtime';
import type { ActiveExecution } from './active-execution.js';

const refuse = (message: string) => () => Promise.reject(new Error(message));

/** Nobody sits in front of a worker: what an extension says becomes evidence, and what it asks fails. */
export const extensionInterface = (active: () => ActiveExecution | undefined): ExtensionInterface => ({
  notify: (message, type = 'info') => active()?.trace('runtime', `Pi ${type}`, message),
  onError: (failure) => active()?.trace('runtime', 'Pi extension error', failure),
  select: refuse(
    'This Pi extension requires an interactive selection; use its non-interactive command arguments or Pi terminal interface.',
  ),
  input: refuse("This Pi extension requires terminal input. Use Pi's terminal interface for this setup."),
  confirm: refuse("This Pi extension requires interactive confirmation in Pi's terminal interface."),
  custom: refuse('This Pi extension requires Pi terminal widgets.'),
});
