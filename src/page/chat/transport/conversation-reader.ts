import { ask, type Bridge } from '../../shared/bridge.js';
import { ChatFailure } from './chat-failure.js';
import type { ConversationHistory } from './chat-transport.js';
import { type ReadPage, Transcript } from './transcript.js';

const MAX_PIECES = 500;
/** Enough to fill a screen. */
const FIRST_PIECES = 32;
const ATTEMPTS = 3;
const LOAD_MS = 120_000;
const REQUEST_MS = 30_000;

export interface SavedConversation extends ConversationHistory {
  /** Another one for every other content. */
  readonly revision: string;
  readonly transcript: Transcript;
}

interface Options {
  /** What was read last. Only what has changed since is read again. */
  readonly known?: SavedConversation;
  readonly signal?: AbortSignal;
  /** Called with the latest messages of a long conversation, while the others are still being read. */
  readonly onEnd?: (end: ConversationHistory) => void;
}

/** Reads a conversation as it is at one moment; of a long one, the end. */
export async function readConversation(api: Bridge, agentId: string, options: Options): Promise<SavedConversation> {
  const deadline = performance.now() + LOAD_MS;
  const read: ReadPage = async (offset, expectedRevision) => {
    options.signal?.throwIfAborted();
    const answer = ask(api, 'sessions.read', { agentId, offset, expectedRevision });
    const page = await inTime(answer, Math.min(REQUEST_MS, deadline - performance.now()));
    options.signal?.throwIfAborted();
    return page;
  };
  let latest = options.known?.transcript;
  for (let attempt = 1; ; attempt++) {
    try {
      return await readOnce(read, options, latest, (transcript) => {
        latest = transcript;
      });
    } catch (error) {
      // While an agent writes, each attempt goes on from the one before, until it is faster than the agent.
      const isLast = attempt >= ATTEMPTS && !latest?.isBeingWritten;
      if (isLast || !/changed/i.test((error as Error).message)) throw error;
    }
  }
}

async function readOnce(
  read: ReadPage,
  { known, onEnd }: Options,
  earlier: Transcript | undefined,
  begun: (transcript: Transcript) => void,
): Promise<SavedConversation> {
  const first = await read(0);
  const { sessionId, revision, connectionIds } = first;
  if (known?.sessionId === sessionId && known.revision === revision) return known;

  const transcript = new Transcript(read, first);
  const adopted = earlier ? await transcript.adopt(earlier) : 0;
  begun(transcript);
  const end = await transcript.length(adopted);
  const conversationFrom = async (start: number): Promise<SavedConversation> => {
    const hasEarlier = start > 0;
    const incomplete = hasEarlier || first.incomplete;
    const messages = await transcript.messages(start, end);
    return { sessionId, revision, connectionIds, messages, hasEarlier, incomplete, transcript };
  };
  for (let pieces = FIRST_PIECES; onEnd && pieces < Math.min(end, MAX_PIECES); pieces *= 4) {
    const latest = await conversationFrom(end - pieces);
    if (!latest.messages.length) continue; // they are all of one long answer
    onEnd(latest);
    break;
  }
  const conversation = await conversationFrom(Math.max(0, end - MAX_PIECES - 1));

  const last = await read(0, revision);
  if (last.sessionId !== sessionId) throw new ChatFailure('Conversation changed while loading. Retry.');
  return conversation;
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
