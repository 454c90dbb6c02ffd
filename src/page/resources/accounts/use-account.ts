import { useEffect, useState } from 'react';
import { ask, type Bridge, HostRefusal } from '../../shared/bridge.js';
import type { Data, Input } from '../../shared/operations.js';
import { useStore } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { type LastingStores, useLastingStore } from '../shared/use-lasting-store.js';

export interface AccountFormProps {
  api: Bridge;
  /** If absent, the form makes a new account. */
  connectionId?: string | undefined;
  /** Reads anew what stands around the form; waited for. */
  refresh: () => unknown;
  /** Once a new account is saved with all that belongs to it. */
  onCreated?: ((connectionId: string) => void) | undefined;
}

export type SavedAccount = Data<'connections.inspect'>['connection'];
type Settings = Pick<Input<'connections.create'>, 'label' | 'mailConfiguration' | 'databaseConfiguration'>;

export type AccountAction = 'saving' | 'testing' | 'reading' | 'reviewing' | 'sending' | 'switching' | 'disconnecting';

interface AccountState extends Acting<AccountAction> {
  /** As the host has last told it. */
  saved: SavedAccount | undefined;
}
const accounts: LastingStores<AccountState> = new Map();
const begin = (): AccountState => ({ saved: undefined, busy: undefined, error: '' });

export type Account = ReturnType<typeof useAccount>;

/** What the user does next until agents can use the account. Its button alone is solid. */
export function nextStep(saved: SavedAccount | undefined, edited: boolean): 'save' | 'test' | 'allow' {
  const isSetUp = saved?.mailConfiguration ?? saved?.databaseConfiguration; // not yet when a conversation has begun it
  if (!saved || !isSetUp || edited) return 'save';
  return saved.auth === 'authorized' ? 'allow' : 'test';
}
export type NextStep = ReturnType<typeof nextStep>;

/** The account behind a form: what is saved of it, and one action at a time. */
export function useAccount({ api, connectionId, refresh, onCreated }: AccountFormProps) {
  const [id, setId] = useState(() => connectionId ?? crypto.randomUUID());
  const store = useLastingStore(accounts, id, begin);
  const { saved, busy, error, notice } = useStore(store, (state) => state);
  /** What an earlier view has left behind may be out of date, but for the new account that this one takes over. */
  const [isRead, setRead] = useState(() => !connectionId || store.state.busy === 'saving');

  const reload = async () => store.set({ saved: (await ask(api, 'connections.inspect', { id })).connection });
  const clearError = () => store.set({ error: '' });
  const load = () =>
    reload().then(
      () => setRead(true),
      (failure: Error) => store.set({ error: failure.message }),
    );
  useEffect(() => {
    if (connectionId) void load();
  }, []);

  /** A lost answer may have changed the account, or made it. What is not there is made under another id. */
  const recover = () =>
    reload().catch((failure) => {
      const isGone = failure instanceof HostRefusal && failure.failure.code === 'CONNECTION_NOT_FOUND';
      if (connectionId || !isGone) return;
      setId(crypto.randomUUID());
      store.set({ saved: undefined });
    });

  return {
    api,
    refresh,
    isNew: connectionId === undefined,
    /** The form can show it. */
    isRead,
    saved,
    busy,
    error,
    notice,

    clearError,
    retry: () => {
      clearError();
      return load();
    },

    /** After the user has allowed the account, or no longer. What was last said of it may hold no more. */
    accessChanged: async () => {
      store.set({ error: '', notice: undefined });
      await reload();
      await refresh();
    },

    /** What the work returns is shown, even if the page around cannot be read afterwards. */
    perform: (action: AccountAction, work: () => Promise<string | undefined>, lost: string) =>
      act(
        store,
        action,
        async () => {
          const said = await work().catch(async (failure) => {
            await recover();
            throw failure;
          });
          store.set({ notice: said });
          if (store.state.saved) await reload();
          await refresh();
          return said;
        },
        lost,
      ),

    /** Says why an action does not begin. */
    stop: (reason: string) => {
      store.set({ error: reason, notice: undefined });
      void Promise.resolve(refresh()).catch(() => {});
      if (saved) void recover();
    },

    /** Makes the account, or changes the one that an earlier attempt has made. */
    save: async (connectorId: string, settings: Settings): Promise<SavedAccount> => {
      const connection = saved
        ? await ask(api, 'connections.configure', { id: saved.id, expectedRevision: saved.revision, ...settings })
        : await ask(api, 'connections.create', { id, connectorId, ...settings });
      store.set({ saved: connection });
      return connection;
    },

    /** The last step of a save. */
    finish: ({ id: savedId }: SavedAccount) => {
      if (!connectionId) onCreated?.(savedId);
    },
  };
}
