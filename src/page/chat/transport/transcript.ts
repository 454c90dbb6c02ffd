import type { SessionPageSchema, TranscriptPieceSchema } from '../../../contracts/agents/sessions.js';
import { sideBySide } from '../../shared/side-by-side.js';
import type { ChatMessage } from '../store/chat-message.js';
import { ChatFailure } from './chat-failure.js';

export type ReadPage = (offset: number, expectedRevision?: string) => Promise<SessionPageSchema>;

/** The pieces of one revision of a conversation. Each is asked for once. */
export class Transcript {
  readonly #pieces = new Map<number, TranscriptPieceSchema | undefined>();
  /** Known once the last piece has been seen. */
  #length: number | undefined;

  constructor(
    private readonly read: ReadPage,
    private readonly first: SessionPageSchema,
  ) {
    this.#keep(0, first);
  }

  /** Whether an execution is under way that adds to the conversation. */
  get isBeingWritten(): boolean {
    return [...this.#pieces.values()].some(isRunning);
  }

  /** Undefined past the end. */
  async piece(offset: number): Promise<TranscriptPieceSchema | undefined> {
    if (!this.#pieces.has(offset)) this.#keep(offset, await this.read(offset, this.first.revision));
    return this.#pieces.get(offset);
  }

  /** Where this message begins, if it has been read. */
  placeOf(id: string | undefined): number | undefined {
    const places = [...this.#pieces].flatMap(([offset, piece]) => (piece && piece.id === id ? offset : []));
    return places.length ? Math.min(...places) : undefined;
  }

  /** The messages between two places. One that begins before `start` is left out. */
  async messages(start: number, end: number): Promise<ChatMessage[]> {
    const pieces = await sideBySide(range(start, end), (offset) => this.piece(offset));
    return joinPieces(pieces.flatMap((piece) => piece ?? [])).slice(start > 0 ? 1 : 0);
  }

  /**
   * Takes what was read of an earlier revision, as far as it still holds, and tells where that ends. A conversation
   * grows at its end, so when one piece is what it was, all before it are. Only an execution under way is not settled:
   * its latest message counts as its answer, and its end changes the status of all that it has said.
   */
  async adopt(earlier: Transcript): Promise<number> {
    if (earlier.first.sessionId !== this.first.sessionId) return 0;
    const known = [...earlier.#pieces].sort(([left], [right]) => left - right);
    for (const [end, last] of [
      known.findLast(([, piece]) => piece && !(piece.resultOwner && isRunning(piece))),
      known.findLast(([, piece]) => piece && !isRunning(piece)),
    ].flatMap((place) => (place ? [place] : []))) {
      if (JSON.stringify(await this.piece(end)) !== JSON.stringify(last)) continue;
      for (const [offset, piece] of known) if (offset <= end) this.#pieces.set(offset, piece);
      return end;
    }
    return 0;
  }

  /** How many pieces there are, `known` or more. The host does not say, but past the end it answers none. */
  async length(known: number): Promise<number> {
    let before = known; // there is a piece here
    let past = known + 2 ** 21; // and none there
    const looks = known > 0 ? [NEAR, FAR] : [[...NEAR, ...FAR]]; // mostly little has been added
    while (this.#length === undefined && past - before > 1) {
      const places =
        looks.shift()?.map((distance) => known + distance) ?? range(before + 1, past, Math.ceil((past - before) / 16));
      const pieces = await Promise.all(places.map((place) => this.piece(place)));
      const held = pieces.filter((piece) => piece).length;
      before = places[held - 1] ?? before;
      past = places[held] ?? past;
    }
    return this.#length ?? past;
  }

  #keep(offset: number, { sessionId, messages, nextOffset }: SessionPageSchema): void {
    if (sessionId !== this.first.sessionId) throw new ChatFailure('Conversation changed while loading.');
    this.#pieces.set(offset, messages[0]);
    if (nextOffset === null && (messages.length || offset === 0)) this.#length = offset + messages.length;
  }
}

const isRunning = (piece: TranscriptPieceSchema | undefined): boolean => piece?.executionStatus === 'running';

const range = (start: number, end: number, step = 1): number[] =>
  Array.from({ length: Math.max(0, Math.ceil((end - start) / step)) }, (_, index) => start + index * step);

const NEAR = range(1, 9);
const FAR = [64, 512, 4_096, 32_768, 262_144];

/** The host cuts long messages into pieces of the same id. */
function joinPieces(pieces: readonly TranscriptPieceSchema[]): ChatMessage[] {
  const messages: TranscriptPieceSchema[] = [];
  for (const piece of pieces) {
    const last = messages.at(-1);
    if (last?.id !== piece.id) messages.push({ ...piece });
    else {
      last.text += piece.text;
      if (piece.thinking) last.thinking = (last.thinking ?? '') + piece.thinking;
    }
  }
  return messages;
}
