import { fileStamp } from '../../kernel/regular-file.js';
import { readSnapshot } from './snapshots.js';
import type { AgentFolder, StoredExecutions, Turn } from './turns.js';
import { visibleTexts } from './visible-conversation.js';

export interface Conversation {
  readonly sessionId: string;
  /** The one it was given; mostly none. */
  readonly title: string;
  /** Undefined for one that has no file, or lies in the trash. */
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

  constructor(private readonly records: StoredExecutions) {}

  /** Gives the turn in which the words were said, null when that was outside of any, and undefined when nowhere. */
  async find(agent: AgentFolder, conversation: Conversation, wanted: string): Promise<Turn | null | undefined> {
    const words = await this.#wordsOf(agent, conversation);
    const turn = conversation.turns.find(({ executionId }) => words.get(executionId)?.includes(wanted));
    return turn ?? ([...words.values()].some((text) => text.includes(wanted)) ? null : undefined);
  }

  async #wordsOf(agent: AgentFolder, conversation: Conversation): Promise<Words> {
    clearTimeout(this.#expiry);
    this.#expiry = setTimeout(() => this.#words.clear(), KEPT_MS).unref();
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
    const texts = new Map<string | undefined, string[]>([[undefined, [conversation.title]]]);
    for (const { executionId, text } of await visibleTexts(agent.directory, conversation)) {
      const said = texts.get(executionId);
      if (said) said.push(text);
      else texts.set(executionId, [text]);
    }
    for (const { executionId } of conversation.turns) {
      if (texts.has(executionId)) continue;
      const snapshot = await readSnapshot(agent.directory, executionId);
      const record = await this.records.read(agent, executionId).catch(() => undefined); // the others are still found
      texts.set(executionId, [snapshot?.prompt ?? '', record?.text ?? '']);
    }
    if ([...texts.values()].flat().every((text) => text.trim() === '')) texts.set(undefined, [UNTITLED]);
    return new Map([...texts].map(([executionId, said]) => [executionId, comparable(said.join(' '))]));
  }
}
