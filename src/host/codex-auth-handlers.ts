import type { codexAuth } from '../contracts/codex-auth.js';
import type { Handlers } from '../contracts/operation.js';
import type { CodexAuth } from '../runtime/codex-auth.js';
import type { Call } from './call.js';

export const codexAuthHandlers = (auth: CodexAuth): Handlers<typeof codexAuth, Call> => ({
  'provider.auth.status': () => auth.status(),
  'provider.auth.login': ({ method }) => auth.start(method),
  'provider.auth.submit': (answer) => auth.submit(answer),
  'provider.auth.cancel': (attempt) => auth.cancel(attempt),
  'provider.auth.logout': () => auth.logout(),
  'provider.models.refresh': () => auth.refreshModels(),
});
