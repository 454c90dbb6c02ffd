import { join } from 'node:path';
import { sideFolder } from '@ulmira/pi-runtime/session';
import type { SessionPageSchema, SessionReadSchema } from '../../contracts/agents/sessions.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { CoalescedTask } from '../../kernel/coalesced-task.js';
import { Recent } from '../../kernel/recent.js';
import { filePieces } from '../../kernel/regular-file.js';
import { remembered } from '../../kernel/remembered.js';
import type { AgentJson } from '../agent-json.js';
import type { AgentStore } from '../store/agent-store.js';
import { refuseLost } from './session-choice.js';
import { SESSIONS } from './session-files.js';
import type { SessionEntry, SessionIndex } from './session-index.js';
import { nothingSaid, type Transcript, type Transcripts } from './transcripts.js';

/** As much as a reply has room for, in Base64 and beside the rest. */
const PICTURE_PIECE_BYTES = 3 * 7_500;

/** The selected conversation of an agent at one moment. */
interface Look {
  readonly agent: AgentFolder;
  readonly sessionId: string | null;
  readonly entries: readonly SessionEntry[];
  readonly transcript: Transcript;
}

/** Whether the conversation can hold account data. Of a turn that still runs, nobody knows. */
const hasSeenAccounts = remembered(({ turns }: Transcript) =>
  turns.some(({ connectionSources, hasHeardOfAccounts, isOpen }) => connectionSources ?? hasHeardOfAccounts ?? isOpen),
);

/** Hands out the selected conversations, a piece at a time. */
export class ConversationPages {
  /** A window asks for hundreds of pieces at once. Those share what it takes to see whether anything has changed. */
  readonly #looks = new Recent<string, CoalescedTask<Look>>(8);

  constructor(
    private readonly agents: Pick<AgentStore, 'get'>,
    private readonly index: Pick<AgentJson<SessionIndex>, 'read'>,
    private readonly transcripts: Transcripts,
  ) {}

  async read({ agentId, offset, expectedRevision, picture }: SessionReadSchema): Promise<SessionPageSchema> {
    const { agent, sessionId, entries, transcript } = await this.#look(agentId, offset > 0 || picture !== undefined);
    const { revision, pieces, incomplete, turns } = transcript;
    if (sessionId !== null && expectedRevision !== undefined && expectedRevision !== revision) {
      throw new Refusal('AGENT_CONFLICT', 'Conversation content changed while loading.');
    }
    const entry = entries.find(({ id }) => id === sessionId);
    if (!transcript.hasFile && entry) await refuseLost(agent, entry, this.transcripts);
    if (sessionId !== null && picture !== undefined) {
      return { sessionId, revision, messages: [], incomplete, ...(await pieceOf(agent, sessionId, picture, offset)) };
    }
    const connectionIds = turns.at(-1)?.connectionIds;
    return {
      sessionId,
      revision,
      ...(connectionIds && { connectionIds: [...connectionIds] }),
      ...(hasSeenAccounts(transcript) && { hasSeenAccounts: true }),
      messages: pieces.slice(offset, offset + 1),
      nextOffset: offset + 1 < pieces.length ? offset + 1 : null,
      incomplete,
    };
  }

  /** Whoever `goesOn` has had the beginning. */
  #look(agentId: string, goesOn: boolean): Promise<Look> {
    const key = `${goesOn}:${agentId}`;
    const look =
      this.#looks.get(key) ??
      new CoalescedTask(async () => {
        const agent = await this.agents.get(agentId);
        const { selected: sessionId, entries } = await this.index.read(agent);
        const transcript = sessionId === null ? nothingSaid : await this.transcripts.of(agent, sessionId, goesOn);
        return { agent, sessionId, entries, transcript };
      });
    this.#looks.set(key, look);
    return look.request();
  }
}

/** A piece of a picture that lies beside a conversation. */
async function pieceOf({ directory }: AgentFolder, sessionId: string, picture: string, offset: number) {
  const path = join(sideFolder(join(directory, SESSIONS), sessionId), picture);
  const pieces: Buffer[] = [];
  for await (const piece of filePieces(path, offset, offset + PICTURE_PIECE_BYTES + 1)) pieces.push(piece);
  const bytes = Buffer.concat(pieces);
  if (bytes.length === 0) throw new Refusal('AGENT_NOT_FOUND', 'The picture that was here has been deleted.');
  const isLast = bytes.length <= PICTURE_PIECE_BYTES;
  return {
    picture: bytes.subarray(0, PICTURE_PIECE_BYTES).toString('base64'),
    nextOffset: isLast ? null : offset + PICTURE_PIECE_BYTES,
  };
}
