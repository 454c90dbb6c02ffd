import type { ConnectionState } from '../accounts/connection-store.js';
import { ConnectionError } from '../errors.js';

const MAX_CHANGES = 100;
const MAX_REQUESTS = 100;
const MAX_GUIDES = 100;
const MAX_DRAFTS = 20;

/*
 * Each of these gives the state with room for one more record. Lists grow at their end, so that the first to fit is the
 * oldest. What is still being worked with never goes; where nothing else is left, the refusal says so.
 */

export function withRoomForChange(state: ConnectionState): ConnectionState {
  const { changes, connections, drafts, removedConnectionIds } = state;
  if (changes.length < MAX_CHANGES) return state;
  const prepared = changes.filter((change) => change.state === 'prepared');
  const isVoid = ({ connectionId, connectionRevision, definitionHash }: (typeof changes)[number]) => {
    const account = connections.find(({ id }) => id === connectionId);
    const draft = drafts.find(({ definition }) => definition.id === account?.connectorId);
    return account?.revision !== connectionRevision || draft?.hash !== definitionHash;
  };
  const ended = changes.find((change) => change.state !== 'prepared' && change.state !== 'running');
  const gone = prepared.find(isVoid) ?? ended ?? prepared[0];
  if (!gone)
    throw new ConnectionError('limit', `All ${MAX_CHANGES} changes are being carried out. Wait for one to end.`);
  const wasSent = gone.state === 'succeeded' || gone.state === 'unknown';
  return {
    ...state,
    changes: changes.filter((change) => change !== gone),
    // Nobody can have it sent again by preparing it anew.
    removedConnectionIds: wasSent ? [...removedConnectionIds, gone.id] : removedConnectionIds,
  };
}

export function withRoomForRequest(state: ConnectionState): ConnectionState {
  const { creations, setups } = state;
  if (creations.length < MAX_REQUESTS) return state;
  const finished = new Set(setups.flatMap((guide) => (guide.state === 'complete' ? [guide.id] : [])));
  const others = creations.filter(hasNoTexts(state));
  const gone =
    others.find((request) => request.state === 'cancelled') ??
    others.find(({ setupId }) => setupId !== null && finished.has(setupId)) ??
    others.find(({ connectorId, connectionId }) => connectorId === null && connectionId === null);
  if (!gone) {
    throw new ConnectionError(
      'limit',
      `All ${MAX_REQUESTS} connection requests are being worked on. Cancel one of them.`,
    );
  }
  return {
    ...state,
    creations: creations.filter((request) => request !== gone),
    setups: setups.filter(({ id }) => id !== gone.setupId || !finished.has(id)),
  };
}

export function withRoomForGuide(state: ConnectionState): ConnectionState {
  const { creations, setups } = state;
  if (setups.length < MAX_GUIDES) return state;
  const kept = new Set(creations.filter((request) => !hasNoTexts(state)(request)).map(({ setupId }) => setupId));
  const gone =
    setups.find((guide) => guide.state === 'cancelled') ??
    setups.find((guide) => guide.state === 'complete' && !kept.has(guide.id));
  if (!gone)
    throw new ConnectionError('limit', `All ${MAX_GUIDES} setup guides are open. Finish or cancel one of them.`);
  const isItsOwn = ({ setupId }: (typeof creations)[number]) => setupId === gone.id;
  return {
    ...state,
    setups: setups.filter((guide) => guide !== gone),
    // A request is complete by its guide, and goes with it. One whose guide was given up gets another.
    creations:
      gone.state === 'complete'
        ? creations.filter((request) => !isItsOwn(request))
        : creations.map((request) => (isItsOwn(request) ? { ...request, setupId: null } : request)),
  };
}

export function withRoomForDraft(state: ConnectionState): ConnectionState {
  const { drafts } = state;
  if (drafts.length < MAX_DRAFTS) return state;
  const gone = drafts.find(({ archived }) => archived);
  if (!gone) throw new ConnectionError('limit', `There are ${MAX_DRAFTS} custom connectors. Remove one of them.`);
  return { ...state, drafts: drafts.filter((draft) => draft !== gone) };
}

/** Texts that the user has imported for a request are read through it. */
const hasNoTexts =
  ({ documentation: { sources, entries } }: ConnectionState) =>
  ({ id }: { readonly id: string }): boolean =>
    ![...sources, ...entries].some(({ target }) => target.id === id);
