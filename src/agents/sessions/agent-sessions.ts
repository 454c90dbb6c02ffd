import type {
  SessionCleanupSchema,
  SessionListPageSchema,
  SessionListSchema,
  SessionPageSchema,
  SessionReadSchema,
} from '../../contracts/agents/sessions.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import type { Marks } from '../marks.js';
import type { AgentStore } from '../store/agent-store.js';
import { unlistedSessions, withUnlisted } from './adoption.js';
import { cleanUp } from './clean-up.js';
import { ConversationPages } from './conversation-pages.js';
import { ConversationSearch } from './conversation-search.js';
import { type ChosenSession, chooseSession, type SessionRequest, withChosen } from './session-choice.js';
import { findSessionFile, restoreFile } from './session-files.js';
import { type SessionEntry, sessionIndexFile, withEntry } from './session-index.js';
import { sessionPage } from './session-list.js';
import { Transcripts } from './transcripts.js';
import { type AgentTurns, type StoredExecutions, Turns } from './turns.js';

/** The conversation of a turn or run that begins. */
export interface BegunSession {
  readonly sessionId: string;
  /** Absent as long as no worker has opened the conversation. */
  readonly sessionFile?: string;
  readonly compatibilityKey?: string;
  /** The accounts whose data was seen in the conversation. */
  readonly connectionSources: ChosenSession['connectionSources'];
  /** Whether names, lists or notes that can hold account data were read in the conversation. */
  readonly hasHeardOfAccounts: boolean;
  /** Takes the choice back when nothing could be started after all: the index is as it was, byte for byte. */
  readonly undo: () => Promise<void>;
}

/**
 * The conversations of every agent: which one goes on, what was said, and what becomes of old ones. Workers write them.
 * What takes long is looked up first, so that it is known by the time everybody else has to wait.
 */
export class AgentSessions {
  readonly #index = sessionIndexFile();
  readonly #turns: Turns;
  readonly #transcripts: Transcripts;
  readonly #search: ConversationSearch;
  readonly #pages: ConversationPages;

  /** While an agent is busy, its conversation stays as it is. */
  constructor(
    private readonly agents: Pick<AgentStore, 'get' | 'access'>,
    records: StoredExecutions,
    private readonly marks: Pick<Marks, 'admit'>,
    private readonly now: () => number = Date.now,
  ) {
    this.#turns = new Turns(records);
    this.#transcripts = new Transcripts(this.#turns);
    this.#search = new ConversationSearch(this.#turns);
    this.#pages = new ConversationPages(agents, this.#index, this.#transcripts);
  }

  /** The conversation that the user's next message continues. */
  async current(agentId: string): Promise<string | null> {
    return (await this.#index.read(await this.agents.get(agentId))).selected;
  }

  /** Chooses the conversation of a turn or run, and makes a new one where there is none. */
  async begin(agentId: string, request: SessionRequest): Promise<BegunSession> {
    const seen = await this.agents.get(agentId);
    const choose = async (agent: AgentFolder) =>
      chooseSession(agent, await this.#index.read(agent), request, this.#transcripts, this.#time());
    await choose(seen).catch(() => {}); // a refusal is told below, where nothing changes any more
    return this.#whileIdle(seen, async (agent) => {
      const { entry, path, connectionSources, hasHeardOfAccounts } = await choose(agent);
      const restore = await this.#index.keep(agent);
      await this.#index.revise(agent, (index) => withChosen(index, request.scope, entry));
      const { id: sessionId, compatibilityKey } = entry;
      return {
        sessionId,
        connectionSources,
        hasHeardOfAccounts,
        ...(path !== undefined && { sessionFile: path }),
        ...(compatibilityKey !== undefined && { compatibilityKey }),
        undo: () => this.#withFiles(seen, restore),
      };
    });
  }

  /**
   * What the working files of the agent can hold of accounts: their data, or what lists and other conversations tell. A run that
   * has merely listed names leaves none there.
   */
  async notesOfAccounts(agentId: string): Promise<'data' | 'hearsay' | undefined> {
    const { turns } = await this.#turns.all(await this.agents.get(agentId));
    if (turns.some(({ connectionSources }) => connectionSources)) return 'data';
    return turns.some(({ hasHeardOfAccounts, hasWritten }) => hasHeardOfAccounts && hasWritten) ? 'hearsay' : undefined;
  }

  /** Lets the agent's next turn, and its next run of every kind, begin a new conversation. */
  async invalidate(agentId: string): Promise<void> {
    await this.#whileIdle(await this.agents.get(agentId), (agent) =>
      this.#index.revise(agent, (index) =>
        index.selected === null && index.scopes.size === 0 ? index : { ...index, selected: null, scopes: new Map() },
      ),
    );
  }

  /** The user goes on with an earlier conversation, which is then kept for good. */
  async select(agentId: string, sessionId: string): Promise<string> {
    const agent = await this.agents.get(agentId);
    const { unlisted } = await this.#survey(agent);
    await this.#whileIdle(agent, () =>
      this.#index.revise(agent, async (current) => {
        const index = withUnlisted(current, unlisted);
        const entry = index.entries.find(({ id, trashedAt }) => id === sessionId && trashedAt === null);
        if (!entry) throw new Refusal('AGENT_NOT_FOUND', 'Conversation was not found.');
        const hasFile = await findSessionFile(agent.directory, sessionId);
        if (entry.purged || (!hasFile && (await this.#transcripts.isLost(agent, sessionId)))) {
          throw new Refusal('AGENT_INVALID', 'Saved context is unavailable; this conversation cannot be resumed.');
        }
        return { ...withEntry(index, { ...entry, protected: true }), selected: sessionId };
      }),
    );
    return sessionId;
  }

  /** One piece of the selected conversation. */
  read(page: SessionReadSchema): Promise<SessionPageSchema> {
    return this.#pages.read(page);
  }

  async list({ agentId, ...page }: SessionListSchema): Promise<SessionListPageSchema> {
    const agent = await this.agents.get(agentId);
    const { turns, unlisted } = await this.#survey(agent);
    const index =
      unlisted.length === 0
        ? await this.#index.read(agent)
        : await this.#withFiles(agent, () => this.#index.revise(agent, (current) => withUnlisted(current, unlisted)));
    return sessionPage(agent, index, turns, this.#search, page);
  }

  async restore(agentId: string, sessionId: string): Promise<void> {
    await this.#whileIdle(await this.agents.get(agentId), async (agent) => {
      const { entries } = await this.#index.read(agent);
      const entry = entries.find(({ id, trashedAt, purged }) => id === sessionId && trashedAt !== null && !purged);
      if (!entry) throw new Refusal('AGENT_NOT_FOUND', 'Trashed conversation was not found.');
      await restoreFile(agent.directory, sessionId);
      await this.#index.revise(agent, (index) => withEntry(index, { ...entry, trashedAt: null, protected: true }));
    });
  }

  async cleanup(agentId: string): Promise<SessionCleanupSchema> {
    const agent = await this.agents.get(agentId);
    const { turns, complete, unlisted } = await this.#survey(agent);
    return this.#whileIdle(agent, async () => {
      await this.#index.revise(agent, (current) => withUnlisted(current, unlisted));
      // An execution whose conversation nobody knows may belong to any of them.
      return complete ? cleanUp(agent, this.#index, turns, this.now()) : { moved: 0, purged: 0 };
    });
  }

  /** All turns of the agent, and the conversations that its index does not know. */
  async #survey(agent: AgentFolder): Promise<AgentTurns & { readonly unlisted: readonly SessionEntry[] }> {
    const { turns, complete } = await this.#turns.all(agent);
    const index = await this.#index.read(agent);
    return { turns, complete, unlisted: await unlistedSessions(agent, index, turns, this.#time()) };
  }

  #whileIdle<Result>(seen: AgentFolder, work: (agent: AgentFolder) => Promise<Result>): Promise<Result> {
    return this.#withFiles(seen, (agent) => {
      this.marks.admit('conversationFiles', agent.id);
      return work(agent);
    });
  }

  /** Another workspace can have been selected since the agent was `seen`. */
  #withFiles<Result>(seen: AgentFolder, work: (agent: AgentFolder) => Promise<Result>): Promise<Result> {
    return this.agents.access(seen.id, {}, (agent) => {
      if (agent.directory !== seen.directory) throw new Refusal('AGENT_CONFLICT', 'Agent directory changed.');
      return work(agent);
    });
  }

  #time(): string {
    return new Date(this.now()).toISOString();
  }
}
