import { randomUUID } from 'node:crypto';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { isEarlierForm, provesKey } from './earlier-key.js';
import { findSessionFile } from './session-files.js';
import { newEntry, type SessionEntry, type SessionIndex, withEntry } from './session-index.js';
import { nothingSaid, type Transcripts } from './transcripts.js';

/** What is known of a turn or run that is about to begin. */
export interface SessionRequest {
  /** "chat", "manual" for runs that the user starts, or "schedule:" with the id of the schedule. */
  readonly scope: string;
  /** A new conversation, whatever there is. */
  readonly fresh?: boolean;
  /** For the chat: the conversation that its user has seen selected; null for none. */
  readonly expected?: string | null;
  /** The revision in which the user has read the `expected` conversation. */
  readonly expectedRevision?: string;
  /** What the run has in common with others of its conversation; see `sessionCompatibilityKey`. */
  readonly compatibilityKey?: string;
}

export interface ChosenSession {
  readonly entry: SessionEntry;
  /** Undefined as long as no worker has opened the conversation. */
  readonly path: string | undefined;
  /** The accounts whose data was seen in the conversation: a run that goes on with it sees it too. */
  readonly connectionSources: ConnectionBindingsSchema;
  readonly hasHeardOfAccounts: boolean;
}

/**
 * The conversation that a turn or run goes on with. Refuses one that is not what its user thinks, or does not fit it. A run of
 * a saved task belongs to none that the user reads, so it gets another one by itself.
 */
export async function chooseSession(...[agent, index, request, ...rest]: Choice): Promise<ChosenSession> {
  const choice = existingOrNew(agent, index, request, ...rest);
  if (request.scope === 'chat') return choice;
  return choice.catch((error) => {
    if (!(error instanceof Refusal)) throw error;
    return existingOrNew(agent, index, { ...request, fresh: true }, ...rest);
  });
}

type Choice = Parameters<typeof existingOrNew>;

async function existingOrNew(
  agent: AgentFolder,
  index: SessionIndex,
  request: SessionRequest,
  transcripts: Transcripts,
  now: string,
): Promise<ChosenSession> {
  const { scope, fresh = false, expected, expectedRevision, compatibilityKey: key } = request;
  if (scope === 'chat' && expected !== undefined && expected !== index.selected) {
    throw conflict('Conversation changed; reload before sending.');
  }
  const sessionId = scope === 'chat' ? index.selected : index.scopes.get(scope);
  const known = fresh ? undefined : index.entries.find(({ id }) => id === sessionId);
  const path = known && (await findSessionFile(agent.directory, known.id));
  const entry = known ?? newEntry(randomUUID(), scope, now);
  const bound = key === undefined ? entry : await boundTo(key, agent, entry, path, transcripts);

  const { revision, turns } = known ? await transcripts.of(agent, known.id) : nothingSaid;
  if (expectedRevision !== undefined && revision !== expectedRevision) {
    throw conflict('Conversation content changed; reload before sending.');
  }
  if (known && path === undefined) await refuseLost(agent, known, transcripts);
  const connectionSources = turns.reduce<ConnectionBindingsSchema>(
    (all, { connectionSources: seen = [] }) => mergeConnectionSources(all, seen),
    [],
  );
  const hasHeardOfAccounts = turns.some((turn) => turn.hasHeardOfAccounts);
  return { entry: { ...bound, touchedAt: now }, path, connectionSources, hasHeardOfAccounts };
}

/** The entry with the key of the run. A conversation is only continued with the tools that it was begun with. */
async function boundTo(
  compatibilityKey: string,
  agent: AgentFolder,
  entry: SessionEntry,
  path: string | undefined,
  transcripts: Transcripts,
): Promise<SessionEntry> {
  const { compatibilityKey: earlier } = entry;
  if (earlier === compatibilityKey) return entry;
  if (earlier === undefined && path === undefined) return { ...entry, compatibilityKey };
  if (earlier !== undefined && !isEarlierForm(compatibilityKey)) {
    const { turns } = await transcripts.of(agent, entry.id);
    const isProven = await provesKey(agent, entry.id, turns, earlier, compatibilityKey);
    if (isProven)
      return { ...entry, compatibilityKey, ...(isEarlierForm(earlier) && { legacyCompatibilityKey: earlier }) };
  }
  throw conflict(
    'This conversation belongs to different or unverified runtime settings. Start a new chat to continue; retained history was not changed.',
  );
}

/** A conversation whose file is gone has nothing to go on with. One that never got a key was never given to a worker. */
export async function refuseLost(agent: AgentFolder, entry: SessionEntry, transcripts: Transcripts): Promise<void> {
  const wasUsed = entry.compatibilityKey !== undefined || entry.scope === 'legacy';
  if (!wasUsed || !(await transcripts.isLost(agent, entry.id))) return;
  const detail = 'Saved conversation context is unavailable. Start a new chat to continue.';
  throw invalid(detail);
}

/** The index once the turn or run has begun. A run that the user starts is what the chat goes on with; others are not. */
export function withChosen(index: SessionIndex, scope: string, entry: SessionEntry): SessionIndex {
  const isKnown = index.entries.some(({ id }) => id === entry.id);
  const next = isKnown ? withEntry(index, entry) : { ...index, entries: [...index.entries, entry] };
  const selected = scope === 'chat' || scope === 'manual' ? entry.id : index.selected;
  const scopes = scope === 'chat' ? index.scopes : new Map(index.scopes).set(scope, entry.id);
  return { ...next, selected, scopes };
}
