import type { AgentFolder } from '../../formats/execution-files.js';
import { readSnapshot } from '../../formats/execution-snapshot.js';
import { groupBy } from '../../kernel/group.js';
import { fileStamp } from '../../kernel/regular-file.js';
import type { Turn, Turns } from './turns.js';
import { type SaidMessage, saidIn } from './visible-conversation.js';

export interface Conversation {
  readonly sessionId: string;
  /** The title that the conversation was given; mostly none. */
  readonly title: string;
  /** Undefined for a conversation that has no file, or lies in the trash. */
  readonly path: string | undefined;
  readonly turns: readonly Turn[];
}

/** What was said, by the execution in which it was said; what belongs to none stands under undefined. */
type Words = ReadonlyMap<string | undefined, string>;

/** Who searches soon searches again, for the next page or with another letter. */
const KEPT_MS = 60_000;

/** How a conversation is called in which nothing was said. */
export const UNTITLED = 'New chat';

/** Letters count as the same in either case and any width. */
export const comparable = (text: string): string => text.normalize('NFKC').toLowerCase();

/** Finds words in conversations. Their texts stay in memory for a while. */
export class ConversationSearch {
  readonly #words = new Map<string, { readonly stamp: string; readonly words: Words }>();
  #expiry: NodeJS.Timeout | undefined;

  constructor(private readonly turns: Turns) {}

  /** Gives the turn in which the words were said, null when that was outside of any, and undefined when nowhere. */
  async find(agent: AgentFolder, conversation: Conversation, wanted: string): Promise<Turn | null | undefined> {
    const words = await this.#wordsOf(agent, conversation);
    const turn = conversation.turns.find(({ executionId }) => words.get(executionId)?.includes(wanted));
    return turn ?? ([...words.values()].some((text) => text.includes(wanted)) ? null : undefined);
  }

  async #wordsOf(agent: AgentFolder, conversation: Conversation): Promise<Words> {
    this.#expiry ??= setTimeout(() => this.#words.clear(), KEPT_MS).unref();
    this.#expiry.refresh();
    const { sessionId, path, turns } = conversation;
    const stamp = [path && (await fileStamp(path)), turns.length, turns.at(-1)?.textHash].join();
    const key = `${agent.directory}:${sessionId}`;
    const known = this.#words.get(key);
    if (known?.stamp === stamp) return known.words;
    const words = await this.#read(agent, conversation);
    this.#words.set(key, { stamp, words });
    return words;
  }

  async #read(agent: AgentFolder, conversation: Conversation): Promise<Words> {
    const { title, turns } = conversation;
    const messages = await saidIn(agent.directory, conversation);
    const said: Pick<SaidMessage, 'executionId' | 'text'>[] = [{ text: title }, ...messages];
    const heard = new Set(said.map(({ executionId }) => executionId));
    for (const turn of turns) {
      const { executionId, status } = turn;
      if (heard.has(executionId) && status === 'succeeded') continue; // of others the record may know more
      const snapshot = await readSnapshot(agent.directory, executionId);
      const record = await this.turns.recordOf(agent, turn);
      said.push({ executionId, text: `${snapshot?.prompt ?? ''} ${record?.text ?? ''}` });
    }
    if (said.every(({ text }) => text.trim() === '')) said.push({ text: UNTITLED });
    const groups = groupBy(said, ({ executionId }) => executionId);
    return new Map([...groups].map(([id, own]) => [id, comparable(own.map(({ text }) => text).join(' '))]));
  }
}
