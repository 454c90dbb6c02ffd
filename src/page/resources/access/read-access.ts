import { ask, type Bridge } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';

type Capability = NonNullable<Data<'connections.inspect'>['capabilities']>[number];

/** What the user lets all agents do with one account, and what can be allowed. */
export interface Access {
  status: Data<'connections.access.status'>;
  /** The capabilities for which the sign-in holds all that they need. */
  offered: readonly Capability[];
}

export async function readAccess(api: Bridge, id: string, signal: AbortSignal): Promise<Access> {
  const status = await ask(api, 'connections.access.status', { id });
  const offered: Capability[] = [];
  for await (const { capabilities = [] } of pagesOf(
    api,
    'connections.inspect',
    { id, section: 'capabilities' },
    { signal },
  )) {
    offered.push(...capabilities.filter(({ missingScopes }) => missingScopes.length === 0));
  }
  return { status, offered };
}

/** Whether allowing anything would have an effect now. */
export const canAllow = ({ offered }: Access): boolean =>
  offered.some(({ status }) => status !== 'disabled' && status !== 'needs-login');

/** What is ticked before the user has changed it: all that is offered, unless the place prefers some of it. */
export function firstTicked({ status, offered }: Access, preferred?: readonly string[]): readonly string[] {
  if (status.grant) return status.grant.capabilities;
  const ids = offered.map(({ capabilityId }) => capabilityId);
  return preferred ? ids.filter((id) => preferred.includes(id)) : ids;
}
