import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ConnectionStore } from './accounts/connection-store.js';
import { ConnectedDataAccess } from './consent/access-gate.js';
import { AuthorizedConnectionReads, type ReadResults } from './consent/authorized-reads.js';
import { ConnectionDisclosure } from './consent/disclosure.js';
import type { ReviewServices } from './consent/review.js';
import { releaseOwner, type Transports } from './transports.js';

/** What runs of agents need of the user's connected accounts. It throws a `Refusal` when it has words for the agent. */
export interface ConnectedAccounts {
  /** The user's approval to send account data to a model. */
  readonly disclosure: Pick<
    ConnectionDisclosure,
    'captureApplication' | 'authorize' | 'authorizeModel' | 'retainSources'
  >;
  /** Stands around every call whose result may hold account data. */
  readonly guard: ConnectedDataAccess['read'];
  /** The data of connectors, for a run. */
  readonly connectors: Pick<AuthorizedConnectionReads, 'read' | 'result'>;
  /**
   * Ends what the run has begun at outside services, and forgets what it has read there. Pages of connectors are forgotten
   * with its context only: it may still go on with them after another read has failed.
   */
  release(executionId: string, context?: AgentContext): void;
  /** The account of a change that waits for the user's review. */
  connectionOfChange(changeId: string): string | undefined;
}

export interface ConnectedServices extends ReviewServices {
  readonly connectionStore: ConnectionStore;
  readonly transports: Transports;
  readonly connectionResults: ReadResults;
}

export function connectAccounts(services: ConnectedServices): ConnectedAccounts {
  const { connectionStore, transports, connectionResults } = services;
  const disclosure = new ConnectionDisclosure(services);
  const access = new ConnectedDataAccess(disclosure);
  const connectors = new AuthorizedConnectionReads(connectionResults, disclosure);
  return {
    disclosure,
    guard: (...call) => access.read(...call),
    connectors,
    release(executionId, context) {
      releaseOwner(transports, executionId);
      if (context) connectors.forget(context, executionId);
    },
    connectionOfChange: (changeId) => connectionStore.state.changes.find(({ id }) => id === changeId)?.connectionId,
  };
}
