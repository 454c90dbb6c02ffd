import type { SessionPageSchema } from '../../../contracts/agents/sessions.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import type { ChatMessage } from '../store/chat-message.js';
import { ChatFailure } from './chat-failure.js';
import type { ConversationHistory } from './chat-transport.js';
import { RetainedResults } from './retained-results.js';
import { type ReadPage, Transcript } from './transcript.js';

const MAX_PIECES = 500;
/** Enough to fill a screen. */
const FIRST_PIECES = 32;
const ATTEMPTS = 3;
const LOAD_MS = 120_000;
const REQUEST_MS = 30_000;

export interface SavedConversation extends ConversationHistory {
  /** Differs for every other content. */
  readonly revision: string;
  readonly transcript: Transcript;
  readonly results: RetainedResults;
}

interface Options {
  /** What was read last. Only what has changed since is read again. */
  readonly known?: SavedConversation;
  readonly signal?: AbortSignal;
  /** Called with what has been read so far: the latest messages, then all, then what came out of them. */
  readonly onEnd?: (end: ConversationHistory) => void;
}

/** Reads a conversation as it is at one moment; of a long one, the end. */
export const readConversation = (api: Bridge, agentId: string, options: Options): Promise<SavedConversation> =>
  reading(api, agentId, options, (source) => readEnd(source, options));

/** The messages before this one, as many as are read at once, and a conversation that knows them. */
export const readEarlier = (api: Bridge, agentId: string, known: SavedConversation, id: string) =>
  reading(api, agentId, { known }, (source) => readBefore(source, known, id));

interface Source {
  readonly read: ReadPage;
  readonly results: RetainedResults;
  /** Begins with what earlier attempts have read. */
  readonly open: (first: SessionPageSchema) => Promise<{ transcript: Transcript; adopted: number }>;
}

async function reading<Answer>(
  api: Bridge,
  agentId: string,
  { known, signal }: Options,
  once: (source: Source) => Promise<Answer>,
): Promise<Answer> {
  const deadline = performance.now() + LOAD_MS;
  const wait = async <Reply>(request: () => Promise<Reply>): Promise<Reply> => {
    signal?.throwIfAborted();
    const reply = await inTime(request(), Math.min(REQUEST_MS, deadline - performance.now()));
    signal?.throwIfAborted();
    return reply;
  };
  const read: ReadPage = (offset, expectedRevision) =>
    wait(() => ask(api, 'sessions.read', { agentId, offset, expectedRevision }));
  const results = new RetainedResults(
    (executionId, offset) => wait(() => ask(api, 'sessions.results', { agentId, executionId, offset })),
    known?.results,
  );
  let latest = known?.transcript;
  const open = async (first: SessionPageSchema) => {
    const transcript = new Transcript(read, first);
    const adopted = latest ? await transcript.adopt(latest) : 0;
    latest = transcript;
    return { transcript, adopted };
  };
  for (let attempt = 1; ; attempt++) {
    try {
      return await once({ read, results, open });
    } catch (error) {
      // While an agent writes, each attempt goes on from the one before, until it is faster than the agent.
      const isLast = attempt >= ATTEMPTS && !latest?.isBeingWritten;
      if (isLast || !/changed/i.test((error as Error).message)) throw error;
    }
  }
}

async function readEnd({ read, results, open }: Source, { known, onEnd }: Options): Promise<SavedConversation> {
  const first = await read(0);
  const { sessionId, revision, connectionIds, hasSeenAccounts = false } = first;
  if (known?.sessionId === sessionId && known.revision === revision) return known;

  const { transcript, adopted } = await open(first);
  const end = await transcript.length(adopted);
  const conversationFrom = async (start: number): Promise<SavedConversation> => {
    const hasEarlier = start > 0;
    const messages = await transcript.messages(start, end);
    const { incomplete } = first;
    const about = { sessionId, revision, connectionIds, hasSeenAccounts };
    return { ...about, messages, hasEarlier, incomplete, transcript, results };
  };
  for (let pieces = FIRST_PIECES; onEnd && pieces < Math.min(end, MAX_PIECES); pieces *= 4) {
    const latest = await conversationFrom(end - pieces);
    if (!latest.messages.length) continue; // they are all of one long answer
    onEnd(latest);
    break;
  }
  const words = await conversationFrom(Math.max(0, end - MAX_PIECES - 1));
  onEnd?.(words);

  // Each answer costs a look at its execution: those at the end come first.
  const earlierWords = words.messages.slice(0, -FIRST_PIECES);
  const latest = await results.addTo(words.messages.slice(-FIRST_PIECES));
  if (earlierWords.length > 0) onEnd?.({ ...words, messages: [...earlierWords, ...latest] });
  const messages = [...(await results.addTo(earlierWords)), ...latest];
  const conversation = { ...words, messages, incomplete: words.incomplete || results.isIncomplete };

  const last = await read(0, revision);
  if (last.sessionId !== sessionId) throw new ChatFailure('Conversation changed while loading. Retry.');
  return conversation;
}

async function readBefore({ read, results, open }: Source, known: SavedConversation, id: string) {
  const { transcript } = await open(await read(0));
  const end = transcript.placeOf(id) ?? transcript.placeOf(known.messages[0]?.id) ?? 0;
  let [start, messages] = [end, [] as ChatMessage[]];
  while (start > 0 && !messages.length) {
    start = Math.max(0, start - MAX_PIECES);
    messages = await transcript.messages(start, end); // none, when they are all of one long answer
  }
  return { messages: await results.addTo(messages), hasEarlier: start > 0, known: { ...known, transcript, results } };
}

/** Nobody waits longer for an answer. One that comes later is ignored. */
async function inTime<Answer>(answer: Promise<Answer>, waitMs: number): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    const end = () => reject(new ChatFailure('Conversation loading timed out. Retry.'));
    timer = setTimeout(end, Math.max(0, waitMs));
  });
  try {
    return await Promise.race([answer, late]);
  } finally {
    clearTimeout(timer);
  }
}
