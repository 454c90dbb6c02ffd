import { join } from 'node:path';
import type { ExecutionRecordSchema } from '../../contracts/execution-record.js';
import type { TranscriptPieceSchema } from '../../contracts/sessions.js';
import { sha256 } from '../../kernel/json.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { entryAt } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { fileStamp } from '../../kernel/regular-file.js';
import { readConversation } from './conversation-file.js';
import { findSessionFile, SESSIONS } from './session-files.js';
import { piecesOf, transcriptOf } from './transcript.js';
import { type AgentFolder, EXECUTIONS, type StoredExecutions, type Turn, type Turns } from './turns.js';
import { visibleConversation } from './visible-conversation.js';

export interface Transcript {
  /** Undefined as long as no worker has opened the conversation. */
  readonly path: string | undefined;
  /** It once had a file. */
  readonly isLost: boolean;
  /** Another one for every other content. */
  readonly revision: string;
  readonly pieces: readonly TranscriptPieceSchema[];
  readonly incomplete: boolean;
}

interface Known {
  readonly transcript: Transcript;
  readonly turns: readonly Turn[];
  readonly turnsHash: string;
  /** Of the file, and of the folders that any new conversation or execution changes. */
  readonly stamps: readonly (string | undefined)[];
}

/** The conversations that were read last, ready to be handed out piece by piece. */
export class Transcripts {
  readonly #known = new Recent<string, Known>(4);
  readonly #reading = new KeyedQueue();

  constructor(
    private readonly turns: Turns,
    private readonly records: StoredExecutions,
  ) {}

  /** A reader who `goesOn` has had its beginning, so this costs the same however many executions there are. */
  of(agent: AgentFolder, sessionId: string, goesOn = false): Promise<Known> {
    const key = `${agent.directory}:${sessionId}`;
    return this.#reading.run(key, async () => {
      const known = this.#known.get(key);
      if (known && goesOn && (await isCurrent(agent, known))) return known;

      const path = await findSessionFile(agent.directory, sessionId);
      const stamps = await stampsOf(agent, path); // before anything is read, so that no change gets lost
      const turns = (await this.turns.of(agent)).turns.filter((turn) => turn.sessionId === sessionId);
      const turnsHash = sha256(JSON.stringify(turns));
      const isSame = known?.turnsHash === turnsHash && known.stamps[0] === stamps[0];
      const transcript = isSame ? known.transcript : await this.#read(agent, sessionId, path, turns, turnsHash);
      const current = { transcript, turns, turnsHash, stamps };
      this.#known.set(key, current);
      return current;
    });
  }

  async #read(
    agent: AgentFolder,
    sessionId: string,
    path: string | undefined,
    turns: readonly Turn[],
    turnsHash: string,
  ): Promise<Transcript> {
    const file = path === undefined ? undefined : await readConversation(path);
    if (!file) {
      const isLost = await this.#haveSpoken(agent, turns);
      return { path: undefined, isLost, revision: 'empty', pieces: [], incomplete: false };
    }
    const visible = await visibleConversation(file.entries, agent.directory, turns);
    const messages = await transcriptOf(sessionId, visible, turns, (turn) => this.#cardOf(agent, turn));
    return {
      path,
      isLost: false,
      revision: sha256(file.digest + turnsHash),
      pieces: messages.flatMap((message) => [...piecesOf(message)]),
      incomplete: file.damaged || messages.some(({ truncated, thinkingTruncated }) => truncated || thinkingTruncated),
    };
  }

  /** Whether any of them reached a worker, which opens the conversation before all else. */
  async #haveSpoken(agent: AgentFolder, turns: readonly Turn[]): Promise<boolean> {
    for (const { executionId } of turns) {
      const record = await this.records.read(agent, executionId);
      if (record && wasHeard(record)) return true;
    }
    return false;
  }

  /** What is shown of an execution that gave no answer; nothing when there is nothing to show. */
  async #cardOf(agent: AgentFolder, { executionId, status, recovery }: Turn): Promise<string | undefined> {
    if (recovery) return recovery;
    const record = await this.records.read(agent, executionId);
    if (record?.text && (status === 'failed' || status === 'cancelled')) return record.text;
    const previews = join(agent.directory, EXECUTIONS, executionId, 'previews.json');
    const hasResults = record?.analysis?.events.some(({ kind }) => kind === 'output') || (await entryAt(previews));
    return hasResults ? '' : undefined;
  }
}

const wasHeard = ({ outcome, tools, analysis }: ExecutionRecordSchema): boolean =>
  outcome.status === 'succeeded' || tools.length > 0 || (analysis?.events.length ?? 0) > 0;

const stampsOf = ({ directory }: AgentFolder, path: string | undefined) =>
  Promise.all([path && fileStamp(path), fileStamp(join(directory, SESSIONS)), fileStamp(join(directory, EXECUTIONS))]);

/** The record of a running execution changes without a trace in its folder's parent. */
async function isCurrent(agent: AgentFolder, { transcript, turns, stamps }: Known): Promise<boolean> {
  if (turns.some(({ status }) => status === 'running')) return false;
  const now = await stampsOf(agent, transcript.path);
  return now.every((stamp, index) => stamp === stamps[index]);
}
