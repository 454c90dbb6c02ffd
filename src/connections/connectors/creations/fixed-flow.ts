import type { CreationSchema, CreationViewSchema } from '../../../contracts/connections/creations.js';
import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { FixedStateSchema } from '../../../contracts/connections/fixed-flow.js';
import { sha256 } from '../../../kernel/json.js';
import type { Accounts, InspectedConnection } from '../../accounts/accounts.js';
import type { ConnectionStore } from '../../accounts/connection-store.js';
import { connectionAccessState } from '../../consent/access-state.js';
import { ConnectionError } from '../../errors.js';
import { DocumentationLibrary } from '../documentation.js';
import { ConnectorDrafts } from '../drafts.js';
import { matchesSource } from './custom-source.js';

/** How far the connection to a source that the user has named is prepared, reviewed and saved. */
export interface FixedSnapshot {
  readonly draft: ConnectorDraftSchema | null;
  readonly account: InspectedConnection | null;
  /** What was reviewed and saved was exactly what is there now. */
  readonly reviewed: boolean;
  readonly saved: boolean;
}

export interface FixedFlowServices {
  readonly connectionStore: ConnectionStore;
  readonly connections: Accounts;
}

export function fixedSnapshot(
  { connectionStore: store, connections }: FixedFlowServices,
  { id, custom, connectorId, connectionId }: CreationSchema,
): FixedSnapshot {
  if (!custom) throw new ConnectionError('invalid-configuration');
  const draft = connectorId === null ? null : new ConnectorDrafts(store).draft(connectorId);
  const library = new DocumentationLibrary(store);
  const target = { kind: 'creation', id } as const;
  const sources = library.sources(target).filter(({ origin }) => !origin.startsWith('verified-example:'));
  const entries = library.entries(target).filter(({ topic }) => topic !== 'tested-examples');
  const hash = sha256(JSON.stringify({ custom, draft: draft?.hash, sources, entries }));

  const state = store.state.fixed.find(({ creationId }) => creationId === id);
  const account = connectionId === null ? null : connections.inspect(connectionId);
  const isReviewable =
    draft !== null && matchesSource(draft, custom) && entries.length > 0 && !entries.some(({ stale }) => stale);
  const reviewed = isReviewable && state?.reviewed === hash;
  const saved = reviewed && state.saved === hash && isChecked(state.basic, { draft, account, connections });
  return { draft, account, reviewed, saved };
}

/** Whether the last try of the connection says something about how it is now. */
function isChecked(
  basic: FixedStateSchema['basic'],
  { draft, account, connections }: Pick<FixedSnapshot, 'draft' | 'account'> & Pick<FixedFlowServices, 'connections'>,
): boolean {
  return (
    draft?.active === true &&
    account !== null &&
    basic?.hash === draft.hash &&
    basic.connectionId === account.id &&
    basic.authorizationGeneration === account.authorizationGeneration &&
    connectionAccessState(connections, account.id, ['connector.read']).ready
  );
}

/** Where the user stands, and what comes next. */
export function fixedPhase({ draft, account, reviewed, saved }: FixedSnapshot): Omit<CreationViewSchema, 'creation'> {
  if (saved) {
    const nextAction = 'Connection saved. Edit documentation or add tested examples.';
    return { phase: 'complete', gaps: [], nextAction };
  }
  const nextAction = 'Follow the fixed preparation, review and basic connection check. No business task is required.';
  const phase = draft === null ? 'discover' : !reviewed ? 'review' : account === null ? 'connect' : 'verify';
  return { phase, gaps: [], nextAction };
}
