import type { SessionPageSchema, SessionReadSchema } from '../../contracts/agents/sessions.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { CoalescedTask } from '../../kernel/coalesced-task.js';
import { Recent } from '../../kernel/recent.js';
import { remembered } from '../../kernel/remembered.js';
import type { AgentJson } from '../agent-json.js';
import type { AgentStore } from '../store/agent-store.js';
import { refuseLost } from './session-choice.js';
import type { SessionEntry, SessionIndex } from './session-index.js';
import { nothingSaid, type Transcript, type Transcripts } from './transcripts.js';

/** The selected conversation of an agent at one moment. */
interface Look {
  readonly agent: AgentFolder;
  readonly sessionId: string | null;
  readonly entries: readonly SessionEntry[];
  readonly transcript: Transcript;
}

/** Of a turn that still runs, nobody knows. */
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

  async read({ agentId, offset, expectedRevision }: SessionReadSchema): Promise<SessionPageSchema> {
    const { agent, sessionId, entries, transcript } = await this.#look(agentId, offset > 0);
    const { revision, pieces, incomplete, turns } = transcript;
    if (sessionId !== null && expectedRevision !== undefined && expectedRevision !== revision) {
      throw new Refusal('AGENT_CONFLICT', 'Conversation content changed while loading.');
    }
    const entry = entries.find(({ id }) => id === sessionId);
    if (!transcript.hasFile && entry) await refuseLost(agent, entry, this.transcripts);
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
