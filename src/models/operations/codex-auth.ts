import { codexAuth as family } from '../../contracts/models/codex-auth.js';
import { serve } from '../../contracts/serve.js';
import type { CodexAuth } from '../codex-auth.js';

export const codexAuthHandlers = ({ codexAuth: auth }: { readonly codexAuth: CodexAuth }) =>
  serve(family, {
    'provider.auth.status': () => auth.status(),
    'provider.auth.login': ({ method }) => auth.start(method),
    'provider.auth.submit': (answer) => auth.submit(answer),
    'provider.auth.cancel': (attempt) => auth.cancel(attempt),
    'provider.auth.logout': () => auth.logout(),
    'provider.models.refresh': () => auth.refreshModels(),
  });
