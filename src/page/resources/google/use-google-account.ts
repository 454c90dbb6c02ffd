import { useEffect, useRef } from 'react';
import type { LoginStatusSchema } from '../../../contracts/connections/sign-in.js';
import { ask, type Bridge, HostRefusal, otherwise } from '../../shared/bridge.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import type { CapabilityStatus } from './connection-status.js';
import type { GoogleConnection } from './google-account-state.js';
import type { GoogleService } from './google-services.js';

interface Status {
  signIn: LoginStatusSchema;
  services: readonly CapabilityStatus[];
}

interface Options {
  api: Bridge;
  connection: GoogleConnection;
  /** Reads the connections anew. */
  refresh: () => unknown;
}

const LOST = 'The action could not be completed. Refresh to check the saved state before retrying.';

/** How an account stands at the moment, and what the user does about it. */
export function useGoogleAccount({ api, connection, refresh }: Options) {
  const { id, revision } = connection;
  const seen = { id, expectedRevision: revision };
  const reading = useReading(id, () => readStatus(api, id), 3_000);
  const { replace, refresh: readAgain } = reading;
  const status = reading.error ? undefined : reading.data; // what was true before allows nothing
  const { busy, error, act } = useAct<'signing-in' | 'checking' | 'configuring'>();

  const known = useRef(revision);
  useEffect(() => {
    if (known.current === revision) return;
    known.current = revision;
    void readAgain();
  }, [revision, readAgain]);

  const change = async (work: () => Promise<unknown>) => {
    await work().catch(otherwise(LOST));
    const isRead = await Promise.resolve(refresh()).catch(() => false);
    if (isRead === false) throw new Error(LOST);
  };
  const show = (fresh: Partial<Status>) => status && replace({ ...status, ...fresh });

  return {
    status,
    unread: reading.error,
    busy,
    error,
    signIn: (services: readonly GoogleService[]) =>
      act('signing-in', () =>
        change(async () =>
          show({ signIn: await ask(api, 'connections.login', { ...seen, capabilities: [...services] }) }),
        ),
      ),
    cancelSignIn: (loginId: string) =>
      act('signing-in', () =>
        change(async () => show({ signIn: await ask(api, 'connections.login.cancel', { id, loginId }) })),
      ),
    check: () =>
      act('checking', () =>
        change(async () => show({ services: (await ask(api, 'connections.check', { id })).capabilities })),
      ),
    configure: (settings: { enabled: boolean } | { label: string }) =>
      act('configuring', () => change(() => ask(api, 'connections.configure', { ...seen, ...settings }))),
    /** Rejects with the reason. */
    disconnect: () => change(() => ask(api, 'connections.disconnect', seen)),
  };
}
export type GoogleAccount = ReturnType<typeof useGoogleAccount>;

/** Both or nothing: a sign-in must not begin while nobody knows whether one is under way. */
async function readStatus(api: Bridge, id: string): Promise<Status> {
  const [signIn, view] = await Promise.all([
    api.invoke('connections.login.status', { id }),
    api.invoke('connections.inspect', { id, section: 'capabilities' }),
  ]).catch(() => {
    throw new Error('Connection status is unavailable. Refresh to retry.');
  });
  if (!signIn.ok) throw new HostRefusal(signIn.error);
  if (!view.ok) throw new HostRefusal(view.error);
  return { signIn: signIn.data, services: view.data.capabilities ?? [] };
}
