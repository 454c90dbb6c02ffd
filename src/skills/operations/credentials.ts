import { explaining, serve } from '../../contracts/serve.js';
import { skillCredentials } from '../../contracts/skills/credentials.js';
import { messageOr } from '../refusals.js';
import type { Skills } from '../service.js';

export const credentialHandlers = ({ skills: { credentials, library } }: { readonly skills: Skills }) =>
  explaining(
    messageOr('Credential operation failed.'),
    serve(skillCredentials, {
      'skills.credentials.list': () => credentials.list(),
      'skills.credentials.save': (input) => credentials.save(input),
      'skills.credentials.login': ({ id, ...options }) => credentials.login(id, options),
      async 'skills.credentials.remove'({ id }) {
        const removed = await credentials.remove(id);
        await library.clearCredential(id);
        return removed;
      },
    }),
  );
