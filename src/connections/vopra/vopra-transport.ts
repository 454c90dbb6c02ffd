import { Refusal } from '../../contracts/operation.js';
import { ConnectionError } from '../errors.js';
import { found } from '../evidence.js';
import { type Transport, type TransportGround, unavailable } from '../transport.js';
import { VOPRA_CAPABILITY } from './connector.js';

/** The account of the vopra service, which follows the session that the device tool keeps. */
export function vopraTransport({
  accounts,
  store,
  vopra,
}: Pick<TransportGround, 'accounts' | 'store' | 'vopra'>): Transport {
  const check = async (id: string, signal?: AbortSignal) => {
    const session = await vopra.status(signal);
    const { revision, auth, enabled } = accounts.get(id);
    if (session.state === 'signed-out' || auth !== 'authorized' || !enabled) return;
    const finding = session.rootReachable
      ? ({ status: 'available', code: 'requires-target-write-trial' } as const)
      : ({ status: 'unreachable', code: 'network-failed' } as const);
    await accounts.checked(id, revision, [found(store.now(), { capabilityId: VOPRA_CAPABILITY, ...finding })]);
  };
  return {
    ...unavailable,
    serves: (connectorId) => connectorId === 'vopra',
    check,
    signIn: check,
    async connect(_id, signal) {
      await vopra.status(signal).catch((error) => {
        if (!(error instanceof Refusal && error.code === 'VOPRA_UNREACHABLE')) throw error;
      });
    },
    async disconnect(id, expectedRevision) {
      if (accounts.get(id).revision !== expectedRevision) throw new ConnectionError('conflict');
      await vopra.run('vopra.auth.logout', {});
    },
    release: () => vopra.release(),
    close: () => vopra.close(),
  };
}
