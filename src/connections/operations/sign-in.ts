import { ConnectionLoginInputSchema, connectionSignIn } from '../../contracts/connections/sign-in.js';
import { serve } from '../../contracts/serve.js';
import type { Accounts } from '../accounts/accounts.js';
import { withPermitted } from '../accounts/capability-status.js';
import { ConnectionError, ConnectionLoginError } from '../errors.js';
import type { GoogleAdapter, GoogleSignIns } from '../outside-adapters.js';
import { refusingInWords } from './answers.js';

const OWN_CONNECTOR =
  'Follow this connector’s authentication instructions or secure credential form, then use connections.session to verify sign-in. Never paste credentials into chat.';

const NO_GOOGLE_CLIENT =
  'Google lets in only programs that it knows: save the file of your OAuth client as google-client.json in the data folder, then restart the application.';

export const signInHandlers = ({
  connections,
  google,
}: {
  readonly connections: Accounts;
  readonly google: GoogleAdapter | undefined;
}) => {
  const signInsOf = (id: string): GoogleSignIns => {
    if (connections.isUsersOwn(id)) throw new ConnectionLoginError(OWN_CONNECTOR);
    if (!google) {
      const isGoogle = connections.get(id).connectorId === 'google-workspace';
      throw new ConnectionError('connector-unavailable', isGoogle ? NO_GOOGLE_CLIENT : undefined);
    }
    return google.signIns;
  };
  return refusingInWords(
    serve(connectionSignIn, {
      'connections.login': (input, { agent }) => {
        const signIns = signInsOf(input.id);
        if (!agent) return signIns.start(input);
        const capabilities = withPermitted(connections.inspect(input.id), input.capabilities);
        return signIns.start(ConnectionLoginInputSchema.parse({ ...input, capabilities }));
      },
      'connections.login.status': async ({ id, loginId }) => signInsOf(id).status(id, loginId),
      'connections.login.cancel': ({ id, loginId }) => signInsOf(id).cancel(id, loginId),
    }),
  );
};
