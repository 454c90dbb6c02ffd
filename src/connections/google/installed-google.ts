import { join } from 'node:path';
import type { OutsideAdapters } from '../outside-adapters.js';
import { AccessTokens } from './access-tokens.js';
import { AccountSessions } from './account-sessions.js';
import type { GoogleClient } from './client-file.js';
import { googleConnector } from './connector.js';
import { GoogleReader } from './reader.js';
import { SignInRecords } from './sign-in-records.js';
import { GoogleSignInStore } from './sign-ins.js';

export interface GoogleTerms {
  /** Null when there is one that cannot be used. */
  readonly client: GoogleClient | null;
  /** The data folder of the application. */
  readonly directory: string;
  /** Shows a web page to the user. */
  readonly openWebPage: (address: string) => Promise<void>;
}

export const installedGoogle = ({ client, directory, openWebPage }: GoogleTerms): OutsideAdapters['google'] => ({
  connector: googleConnector,
  open(accounts, credentials) {
    const records = new SignInRecords(join(directory, 'connection-logins.json'));
    const sessions = new AccountSessions(accounts, credentials);
    return {
      signIns: new GoogleSignInStore({ accounts, credentials, sessions, records, client, openWebPage }),
      reader: new GoogleReader(accounts, new AccessTokens({ credentials, sessions, client })),
    };
  },
});
