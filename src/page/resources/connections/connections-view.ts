import { VOPRA_CONNECTION_ID } from '../../../contracts/connections/account.js';
import { ask, type Bridge, HostRefusal } from '../../shared/bridge.js';
import { Poller } from '../../shared/poller.js';
import type { ScreenNavigation } from '../../shared/screen-navigation.js';
import { kept, Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import type { CreationView } from '../journey/creation-requests.js';
import { type Integration, readSavedAccounts, type SavedAccounts } from './saved-accounts.js';

interface State extends Acting<'refreshing' | 'configuring' | 'adding'> {
  saved: SavedAccounts | undefined;
  /** Why the accounts could not be read the last time. */
  unread: string;
  /** The setups of connections that do not exist yet, and of those that came out of one. */
  setups: readonly CreationView[];
  /** The account that is open, as soon as it is in the list. */
  account: string | undefined;
  /** The setup that is open, in place of everything else. */
  setup: string | undefined;
}

const pauseMs = () => 3_000;

/** What the page of connections shows, and what the user does there. */
export class ConnectionsView extends Store<State> {
  /** The account that was open last: the keyboard goes on from there. */
  left: string | undefined;
  readonly #poller: Poller<SavedAccounts>;
  #followed = 0;
  #workspace: string | undefined;

  constructor(readonly api: Bridge) {
    super({
      busy: undefined,
      error: '',
      saved: undefined,
      unread: '',
      setups: [],
      account: undefined,
      setup: undefined,
    });
    this.#poller = new Poller(
      (signal) => readSavedAccounts(api, signal),
      (answer) => this.#take(answer),
      pauseMs,
    );
  }

  readonly start = () => this.#poller.start();
  readonly refresh = () => this.#poller.refresh();

  #take(answer: PromiseSettledResult<SavedAccounts>): void {
    const { busy, saved } = this.state;
    if (answer.status === 'rejected') {
      const unread = 'Connections could not be refreshed.';
      this.set({ unread: busy === 'refreshing' ? unread : `${unread} Try again.` });
    } else {
      this.set({ unread: '', saved: kept(saved, answer.value) });
    }
  }

  readonly refreshStatus = () => act(this, 'refreshing', async () => void (await this.refresh()));

  readonly open = (account: string) => this.set({ account, setup: undefined });
  readonly close = () => {
    this.left = this.state.account;
    this.set({ account: undefined });
  };
  readonly openSetup = (setup: string) => this.set({ setup });
  readonly leaveSetup = () => {
    this.set({ account: undefined, setup: undefined });
    void this.refresh();
  };
  readonly showSetups = (setups: readonly CreationView[]) => this.set({ setups });

  /** Other screens ask for an account or a setup, also for the same one again. */
  follow({ workspace, accountFocus, creationFocus }: ScreenNavigation): void {
    if (workspace !== this.#workspace) this.set({ setup: undefined });
    this.#workspace = workspace;
    const nonce = (accountFocus ?? creationFocus)?.nonce ?? this.#followed;
    if (nonce === this.#followed) return;
    this.#followed = nonce;
    if (accountFocus) this.open(accountFocus.connectionId);
    else if (creationFocus) this.openSetup(creationFocus.id);
  }

  /** The setups of a removed account have ended with it; they are read again later. */
  readonly removed = async (id: string) => {
    await this.refresh();
    this.set({ setups: this.state.setups.filter(({ creation }) => creation.connectionId !== id) });
  };

  readonly toggle = ({ id, enabled, revision }: Integration) =>
    act(this, 'configuring', async () => {
      this.set({ unread: '' });
      const change = { id, expectedRevision: revision, enabled: !enabled };
      const answer = await this.api.invoke('plugins.configure', change).catch(() => undefined);
      const isRead = await this.refresh();
      if (!answer || !isRead) {
        throw new Error('The service could not be updated. Refresh status before retrying.');
      }
      if (!answer.ok) throw new HostRefusal(answer.error);
    });

  /** An account to sign in with next. There is one of the vopra service, and any number of others. */
  readonly add = (connectorId: 'google-workspace' | 'vopra') =>
    act(this, 'adding', async () => {
      const isVopra = connectorId === 'vopra';
      const id = isVopra ? VOPRA_CONNECTION_ID : crypto.randomUUID();
      await ask(this.api, 'connections.create', { id, connectorId, label: isVopra ? 'VOPRA' : 'Google account' });
      await this.refresh();
      this.open(id);
    });
}
