import type { Accounts } from '../accounts/accounts.js';
import type { ConnectionCredentialSchema, ConnectionCredentials } from '../accounts/connection-credentials.js';
import { ConnectionError } from '../errors.js';
import { identityOf } from './authorize.js';
import { SignInEnd } from './sign-in-end.js';

/** Who is signed in at an account: its tokens, and what the account says of them. */
export class AccountSessions {
  constructor(
    private readonly accounts: Accounts,
    private readonly credentials: ConnectionCredentials,
  ) {}

  /** From here on the sign-in belongs to the account. */
  async begin(connectionId: string, credential: ConnectionCredentialSchema): Promise<void> {
    if (this.accounts.hindrance(connectionId, {})) throw new SignInEnd('failed', 'connection-changed');
    await this.credentials.put(connectionId, credential);
    const { scopes, accountEmail } = credential;
    await this.#whateverElseChanges(connectionId, (revision) =>
      this.accounts.authorization(connectionId, revision, scopes, accountEmail, identityOf(credential)),
    );
  }

  /** Google has ended the sign-in. */
  async end(connectionId: string): Promise<void> {
    if (this.accounts.get(connectionId).auth !== 'authorized') return;
    await this.#whateverElseChanges(connectionId, (revision) =>
      this.accounts.authorization(connectionId, revision, null),
    );
  }

  /** Others may change the account meanwhile, such as an agent that asks for it. That speaks against nothing here. */
  async #whateverElseChanges(connectionId: string, change: (revision: number) => Promise<unknown>): Promise<void> {
    for (;;) {
      try {
        await change(this.accounts.get(connectionId).revision);
        return;
      } catch (error) {
        if (!(error instanceof ConnectionError && error.reason === 'conflict')) throw error;
      }
    }
  }
}
