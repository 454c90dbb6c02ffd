import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { TranscriptPieceSchema } from '../../contracts/agents/sessions.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { type AgentFolder, EXECUTIONS } from '../../formats/execution-files.js';
import { readUnheard, type UnheardWords } from '../../formats/unheard-words.js';
import { sha256 } from '../../kernel/json.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { entryAt } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { fileStamp } from '../../kernel/regular-file.js';
import { remembered } from '../../kernel/remembered.js';
import { findSessionFile, SESSIONS } from './session-files.js';
import { piecesOf, transcriptOf } from './transcript.js';
import type { Turn, Turns } from './turns.js';
import { withUnheard } from './unheard.js';
import { readVisibleConversation, type SaidMessage, type VisibleConversation } from './visible-conversation.js';

export interface Transcript {
  /** Differs for every other content. */
  readonly revision: string;
  readonly pieces: readonly TranscriptPieceSchema[];
  /** Some of the conversation cannot be shown. */
  readonly incomplete: boolean;
  /** The turns of the executions that have said something in the conversation. */
  readonly turns: readonly Turn[];
  /** The conversation has a file, which a worker can go on with. */
  readonly hasFile: boolean;
}

/** Some messages as they are shown, from the first on. */
interface Part {
  readonly messages: number;
  readonly turns: readonly Turn[];
  readonly pieces: readonly TranscriptPieceSchema[];
  readonly isCut: boolean;
}
const beginning: Part = { messages: 0, turns: [], pieces: [], isCut: false };

interface Known extends Transcript {
  /** What no further line of the conversation changes. */
  readonly past: Part;
  readonly path: string | undefined;
  readonly unheard: readonly UnheardWords[];
  readonly conversation: VisibleConversation;
  /** Those of the file and of its folder, which any second file for the conversation would change. */
  readonly stamps: readonly [string | undefined, string | undefined];
}

export const nothingSaid: Transcript = { revision: 'empty', pieces: [], incomplete: false, turns: [], hasFile: false };
const silence: VisibleConversation = { messages: [], taken: 0, settled: 0, digest: '', damaged: false };

/** The conversations that were read last, ready to be handed out piece by piece. */
export class Transcripts {
  readonly #known = new Recent<string, Known>(4);
  readonly #reading = new KeyedQueue();
  readonly #cards = new WeakMap<Turn, string | undefined>();

  constructor(private readonly turns: Turns) {}

  /** A reader who `goesOn` has had the beginning. What follows costs the same however many executions there are. */
  of(agent: AgentFolder, sessionId: string, goesOn = false): Promise<Transcript> {
    const key = `${agent.directory}:${sessionId}`;
    return this.#reading.run(key, async () => {
      const known = this.#known.get(key);
      if (known && goesOn && (await this.#isCurrent(agent, known))) return known;

      const unheard = await readUnheard(agent.directory, sessionId); // first: a worker moves words from there to the file
      const isHeard = known && isDeepStrictEqual(unheard, known.unheard);
      if (isHeard && (await this.turns.areSame(agent, known.turns)) && (await this.#isCurrent(agent, known)))
        return known;
      const path = await findSessionFile(agent.directory, sessionId);
      if (path === undefined && unheard.length === 0) return nothingSaid;
      const stamps = await stampsOf(agent, path); // before anything is read, so that no change gets lost
      const conversation =
        known && known.stamps[0] === stamps[0] ? known.conversation : await this.#read(agent, sessionId, path, known);
      const shown = await this.#put(agent, sessionId, conversation, unheard, known);
      const current = { ...shown, hasFile: path !== undefined, path, stamps, conversation, unheard };
      this.#known.set(key, current);
      return current;
    });
  }

  /** Whether a conversation without a file has had one: a worker opens it before all else. */
  async isLost(agent: AgentFolder, sessionId: string): Promise<boolean> {
    for (const turn of await this.#turnsOf(agent, sessionId)) {
      const record = await this.turns.recordOf(agent, turn);
      if (!record || wasHeard(record)) return true;
    }
    return false;
  }

  async #isCurrent(agent: AgentFolder, { path, turns, stamps }: Known): Promise<boolean> {
    const [file, folder] = await stampsOf(agent, path);
    return file === stamps[0] && folder === stamps[1] && turns.every(this.turns.holds);
  }

  async #read(
    agent: AgentFolder,
    sessionId: string,
    path: string | undefined,
    known: Known | undefined,
  ): Promise<VisibleConversation> {
    const turns = () => this.#turnsOf(agent, sessionId);
    return (path && (await readVisibleConversation(path, agent.directory, turns, known?.conversation))) || silence;
  }

  async #turnsOf(agent: AgentFolder, sessionId: string): Promise<readonly Turn[]> {
    const { turns } = await this.turns.all(agent);
    return turns.filter((turn) => turn.sessionId === sessionId);
  }

  /** The conversation itself names its executions, except where a note is missing. */
  #turnsIn(
    agent: AgentFolder,
    sessionId: string,
    messages: readonly SaidMessage[],
    unheard: readonly UnheardWords[],
  ): Promise<readonly Turn[]> {
    if (messages.some(isOfNobody)) {
      return this.#turnsOf(agent, sessionId);
    }
    const named = new Set([...messages, ...unheard].flatMap(({ executionId }) => executionId ?? []));
    return this.turns.of(agent, [...named].filter(isUuid)); // they become paths
  }

  /** Puts a conversation together, beginning with what is `known` of it and cannot have changed. */
  async #put(
    agent: AgentFolder,
    sessionId: string,
    conversation: VisibleConversation,
    unheard: readonly UnheardWords[],
    known: Known | undefined,
  ) {
    const show = (before: Part, end: number, words: readonly UnheardWords[]) =>
      this.#show(agent, sessionId, before, conversation.messages.slice(before.messages, end), words);
    const isTaken = known?.conversation === conversation || known?.past.messages === conversation.taken;
    const isSame = isTaken && (await this.turns.areSame(agent, known.past.turns));
    const past = isInOrder(conversation, unheard)
      ? await show(isSame ? known.past : beginning, conversation.settled, [])
      : beginning;
    const { turns, pieces, isCut } = await show(past, conversation.messages.length, unheard);
    const revision = sha256([conversation.digest, ...turns.map(digestOf), JSON.stringify(unheard)].join());
    return { revision, turns, pieces, past, incomplete: conversation.damaged || isCut };
  }

  /** What stands there with these messages behind it. No execution has said something before and something in them. */
  async #show(
    agent: AgentFolder,
    sessionId: string,
    before: Part,
    messages: readonly SaidMessage[],
    unheard: readonly UnheardWords[],
  ): Promise<Part> {
    if (messages.length + unheard.length === 0) return before;
    const turns = await this.#turnsIn(agent, sessionId, messages, unheard);
    const said = withUnheard(messages, turns, unheard);
    const shown = await transcriptOf(sessionId, said, turns, (turn) => this.#cardOf(agent, turn));
    return {
      messages: before.messages + messages.length,
      turns: [...before.turns, ...turns],
      pieces: [...before.pieces, ...shown.flatMap(piecesOf)],
      isCut: before.isCut || shown.some(({ truncated, thinkingTruncated }) => truncated || thinkingTruncated),
    };
  }

  async #cardOf(agent: AgentFolder, turn: Turn): Promise<string | undefined> {
    if (this.#cards.has(turn)) return this.#cards.get(turn);
    const card = await this.#readCard(agent, turn);
    if (!turn.isOpen) this.#cards.set(turn, card);
    return card;
  }

  /** What is shown of an execution that gave no answer; nothing when there is nothing to show. */
  async #readCard(agent: AgentFolder, turn: Turn): Promise<string | undefined> {
    const { executionId, status, recovery } = turn;
    if (recovery) return recovery;
    const record = await this.turns.recordOf(agent, turn);
    if (record?.text && (status === 'failed' || status === 'cancelled')) return record.text;
    const previews = join(agent.directory, EXECUTIONS, executionId, 'previews.json');
    const hasResults = record?.analysis?.events.some(({ kind }) => kind === 'output') || (await entryAt(previews));
    return hasResults ? '' : undefined;
  }
}

const digestOf = remembered((turn: Turn) => sha256(JSON.stringify(turn)).slice(0, 16));

/** Whether each execution has said all it did in one place, and only the last one has words that are not there yet. */
function isInOrder({ messages, settled }: VisibleConversation, unheard: readonly UnheardWords[]): boolean {
  const recent = messages.slice(settled);
  const isRecent = ({ executionId }: UnheardWords) => recent.some((message) => message.executionId === executionId);
  return !messages.some(isOfNobody) && unheard.every(isRecent);
}

const isOfNobody = ({ role, executionId }: SaidMessage): boolean => role === 'assistant' && executionId === undefined;

const isUuid = (id: string): boolean => UuidSchema.safeParse(id).success;

const wasHeard = ({ outcome, tools, analysis }: ExecutionRecordSchema): boolean =>
  outcome.status === 'succeeded' || tools.length > 0 || (analysis?.events.length ?? 0) > 0;

const stampsOf = ({ directory }: AgentFolder, path: string | undefined) =>
  Promise.all([path === undefined ? undefined : fileStamp(path), fileStamp(join(directory, SESSIONS))]);
