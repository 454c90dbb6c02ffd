import type { Data } from '../../shared/operations.js';

type Connection = Data<'connections.list'>['connections'][number];

/** A setup that never came to a sign-in: no account stands behind it yet. */
export const googleAccountUnselected = ({
  accountEmail,
  auth,
  authorizationGeneration,
}: Pick<Connection, 'accountEmail' | 'auth' | 'authorizationGeneration'>): boolean =>
  !accountEmail && auth !== 'authorized' && authorizationGeneration === 0;
