import type { TranscriptPieceSchema } from '../../contracts/agents/sessions.js';
import { RECOVERY_MARKER } from '../../contracts/executions/execution-record.js';
import { clipConversationText } from '../../formats/conversation-message.js';
import { sha256 } from '../../kernel/json.js';
import { remembered } from '../../kernel/remembered.js';
import { cutText } from '../../kernel/text.js';
import type { Turn } from './turns.js';
import type { SaidMessage } from './visible-conversation.js';

const MAX_CHARS = 64_000;
const PIECE_CHARS = 900;

/** A message whole, before it is cut into pieces. */
type Message = TranscriptPieceSchema;

/** A conversation is put together again with each new line, and most of it is the same. */
const known = new WeakMap<SaidMessage, { owner: Turn | undefined; turn: Turn | undefined; shown: Message }>();

/**
 * The messages of a conversation as the window shows them. `cardOf` gives what stands there for an execution without an
 * answer, or nothing.
 */
export async function transcriptOf(
  sessionId: string,
  visible: readonly SaidMessage[],
  turns: readonly Turn[],
  cardOf: (turn: Turn) => Promise<string | undefined>,
): Promise<Message[]> {
  const byId = new Map(turns.map((turn) => [turn.executionId, turn]));
  const ownerOf = answerOwners(visible, byId);
  const owners = new Set<Turn>();
  const last = new Map<string, number>();
  const messages = visible.map((message, index) => {
    const owner = ownerOf(message, index);
    if (owner) owners.add(owner);
    if (message.executionId !== undefined) last.set(message.executionId, index);
    const turn = byId.get(message.executionId ?? '');
    const before = known.get(message);
    if (before && before.owner === owner && before.turn === turn) return before.shown;
    const whole = shown(message, owner, turn);
    known.set(message, { owner, turn, shown: whole });
    return whole;
  });

  const cards = new Map<number, Message>();
  for (const turn of turns) {
    const position = last.get(turn.executionId);
    if (position === undefined || owners.has(turn)) continue;
    const text = await cardOf(turn);
    if (text !== undefined) cards.set(position, cardMessage(sessionId, turn, text));
  }
  return messages.flatMap((message, index) => {
    const card = cards.get(index);
    return card ? [message, card] : [message];
  });
}

/** Tells whose answer a message is. Of an execution's messages only the last one is. */
function answerOwners(visible: readonly SaidMessage[], turns: ReadonlyMap<string, Turn>) {
  const lastAnswer = new Map<string | undefined, number>();
  for (const [index, { role, executionId }] of visible.entries()) {
    if (role === 'assistant') lastAnswer.set(executionId, index);
  }
  const byText = new Map<string | undefined, Turn | undefined>();
  for (const turn of turns.values()) byText.set(turn.textHash, byText.has(turn.textHash) ? undefined : turn);

  return ({ role, executionId, text, activity }: SaidMessage, index: number): Turn | undefined => {
    if (role !== 'assistant') return undefined;
    if (executionId === undefined) return byText.get(sha256(text));
    const turn = lastAnswer.get(executionId) === index ? turns.get(executionId) : undefined;
    return activity && turn?.recovery ? undefined : turn; // a summary does not fit into a line
  };
}

function shown(message: SaidMessage, owner: Turn | undefined, turn: Turn | undefined): Message {
  const { role, text, thinking, sourceId, activity, attachments } = message;
  const recovery = owner?.recovery;
  const kind = recovery ? 'partial' : message.kind;
  const executionId = message.executionId ?? owner?.executionId;
  const executionStatus = (message.executionId === undefined ? owner : turn)?.status;
  return {
    id: sourceId,
    role,
    text: recovery && !text.includes(RECOVERY_MARKER) ? withRecovery(text, recovery) : clipConversationText(text),
    ...(kind && { kind }),
    ...(attachments && { attachments: [...attachments] }),
    activity,
    ...(thinking !== undefined && {
      thinking: clipConversationText(thinking),
      thinkingTruncated: thinking.length > MAX_CHARS,
    }),
    ...(executionId !== undefined && { executionId }),
    ...(executionStatus && { executionStatus }),
    resultOwner: owner !== undefined,
    truncated: text.length > MAX_CHARS,
  };
}

function withRecovery(text: string, recovery: string): string {
  const kept = clipConversationText(text, Math.max(0, MAX_CHARS - recovery.length - 2));
  return clipConversationText(`${kept}\n\n${recovery}`);
}

const cardMessage = (sessionId: string, { executionId, status }: Turn, text: string): Message => ({
  id: `${sessionId}-results-${executionId}`,
  role: 'assistant',
  text: clipConversationText(text),
  kind: status === 'succeeded' ? 'reply' : 'partial',
  activity: false,
  executionId,
  executionStatus: status,
  resultOwner: true,
  truncated: false,
});

/** Cuts a message so that each piece fits a reply. They are joined by their id. */
export const piecesOf = remembered((message: Message): readonly TranscriptPieceSchema[] => [...cut(message)]);

function* cut(message: Message): Generator<TranscriptPieceSchema> {
  const { text, thinking = '' } = message;
  let textStart = 0;
  let thinkingStart = 0;
  do {
    const piece = cutText(text, { units: PIECE_CHARS }, textStart);
    const thought = cutText(thinking, { units: PIECE_CHARS }, thinkingStart);
    yield { ...message, text: piece, ...(message.thinking !== undefined && { thinking: thought }) };
    textStart += piece.length;
    thinkingStart += thought.length;
  } while (textStart < text.length || thinkingStart < thinking.length);
}
