import type { ChatTarget } from '../../shared/chat-target.js';
import { ChatFailure, failureText } from '../transport/chat-failure.js';
import type { ChatTransport, ConversationHistory } from '../transport/chat-transport.js';
import { type ChatState, initialState } from './chat-state.js';
import type { Chats } from './chats.js';
import { attachmentsOf, type Draft, draftOf, putBack } from './drafts.js';
import type { LeftDrafts } from './left-drafts.js';
import { mergeMessages } from './merge-messages.js';

interface Load {
  readonly done: Promise<boolean>;
  readonly stop: AbortController;
}

/**
 * Keeps the shown conversations in step with the saved ones. What is out of date does not count: a load, once another
 * conversation is shown or the agent has begun to work; a list of the agents, when any conversation has changed since it
 * was asked for (`epoch`).
 */
export class Conversations {
  epoch = 0;
  readonly #loads = new Map<string, Load>();
  /** What was announced of a busy agent. */
  readonly #announced = new Map<string, string | null>();

  constructor(
    private readonly chats: Chats,
    private readonly transport: ChatTransport,
    private readonly drafts: LeftDrafts,
    /** Goes on with what the last execution of a conversation has left. */
    private readonly takeUp: (target: ChatTarget, executionId: string) => void,
  ) {}

  restore(target: ChatTarget, refresh = false): Promise<boolean> {
    const { id } = target;
    if (!refresh && this.chats.get(id).historyStatus === 'loaded') return Promise.resolve(true);
    if (this.chats.workOf(id)) return Promise.resolve(false);
    const loading = this.#loads.get(id);
    if (loading) return loading.done;
    const stop = new AbortController();
    const done = this.#load(target, stop.signal).finally(() => {
      if (this.#loads.get(id)?.stop === stop) this.#loads.delete(id);
      this.#endLoading(id);
    });
    this.#loads.set(id, { done, stop });
    this.chats.set(id, { historyStatus: 'loading', historyError: null });
    return done;
  }

  async select(target: ChatTarget, sessionId: string): Promise<void> {
    const { id } = target;
    if (this.chats.workOf(id)) throw new ChatFailure('Wait for the current reply to finish.');
    const left = this.chats.get(id).sessionId;
    const keepDraft = () => {
      if (left) this.drafts.leave(id, left, draftOf(this.chats.get(id)));
    };
    keepDraft(); // whatever the host answers
    this.chats.begin(id); // the host announces the other conversation before it answers
    try {
      await this.transport.selectConversation(target, sessionId);
      keepDraft(); // the user has gone on typing
      // A draft that belongs to no conversation yet comes along.
      const draft = this.drafts.take(id, sessionId) ?? (left ? undefined : draftOf(this.chats.get(id)));
      this.#replace(id, { ...draft, sessionId });
    } finally {
      this.settle(id);
    }
    await this.restore(target, true);
  }

  /** Puts what stands before the first message there. Rejects with the reason when it cannot be read. */
  async loadEarlier(target: ChatTarget, show: (draw: () => void) => void): Promise<void> {
    const { id } = target;
    const { messages: shown, contextVersion } = this.chats.get(id);
    const earlier = shown[0] && (await this.transport.loadEarlier(target, shown[0].id));
    const { messages, contextVersion: current } = this.chats.get(id);
    if (!earlier || current !== contextVersion) return;
    const known = new Set(messages.map((message) => message.id));
    const added = earlier.messages.filter((message) => !known.has(message.id));
    show(() => this.chats.set(id, { messages: [...added, ...messages], hasEarlier: earlier.hasEarlier }));
  }

  /** Takes over what a list of the agents says, unless something has happened since it was asked for. */
  reconcile(agentId: string, sessionId: string | null, observedEpoch: number): void {
    if (observedEpoch === this.epoch && !this.chats.workOf(agentId)) this.#adopt(agentId, sessionId);
  }

  /** Takes over what the host has announced, once the agent is idle. */
  announce(agentId: string, sessionId: string | null): void {
    this.epoch++;
    if (this.chats.workOf(agentId)) this.#announced.set(agentId, sessionId);
    else this.#adopt(agentId, sessionId);
  }

  /** The agent is idle again. */
  settle(agentId: string): void {
    this.chats.end(agentId);
    const announced = this.#announced.get(agentId);
    this.#announced.delete(agentId);
    if (announced !== undefined) this.announce(agentId, announced);
    this.#endLoading(agentId);
  }

  async renew(target: ChatTarget, preserveDraft: boolean): Promise<boolean> {
    const { id } = target;
    if (this.chats.workOf(id)) return false;
    this.epoch++;
    this.#forgetLoad(id);
    this.chats.begin(id);
    this.chats.set(id, { status: 'resetting', progress: 'Starting a new session…', error: null });
    try {
      await this.transport.newSession(target);
      // What is written but not sent was meant for the new conversation; the accounts were chosen for the old one.
      const { connectionIds, ...written } = draftOf(this.chats.get(id));
      const kept = { ...written, ...(preserveDraft && { connectionIds }) };
      this.#replace(id, { ...kept, historyStatus: 'loaded', sessionId: null });
      return true;
    } catch (error) {
      this.chats.set(id, { status: 'failed', progress: '', error: failureText(error, texts.notRenewed) });
      return false;
    } finally {
      this.settle(id);
    }
  }

  async #load(target: ChatTarget, signal: AbortSignal): Promise<boolean> {
    const { id } = target;
    const wasBlank = this.chats.get(id).messages.length === 0;
    try {
      const history = await this.transport.loadConversation(target, signal, (end) => {
        if (!wasBlank || signal.aborted || this.chats.workOf(id)) return;
        const { messages, connectionIds = end.connectionIds } = this.chats.get(id);
        const { sessionId, hasSeenAccounts } = end;
        this.chats.set(id, { sessionId, connectionIds, hasSeenAccounts, messages: mergeMessages(messages, end) });
      });
      if (signal.aborted || this.chats.workOf(id)) return false;
      this.#show(id, history);
      this.forgetHeard(id);
    } catch (error) {
      if (!signal.aborted) {
        const historyError = (error as Error).message || texts.notLoaded;
        this.chats.set(id, { historyStatus: 'failed', historyError });
      }
      return false;
    }
    const last = this.chats.get(id).messages.at(-1);
    if (last?.executionId && (wasBlank || last.executionStatus === 'running')) this.takeUp(target, last.executionId);
    return true;
  }

  #show(id: string, history: ConversationHistory): void {
    const { messages, sessionId, connectionIds } = this.chats.get(id);
    const isMissing = history.sessionId === null && !history.messages.length;
    if (isMissing && messages.some(({ executionId }) => executionId)) {
      this.chats.set(id, { historyStatus: 'loaded', historyIncomplete: true });
      return;
    }
    const merged = sessionId === history.sessionId ? mergeMessages(messages, history) : history.messages;
    this.chats.set(id, {
      sessionId: history.sessionId,
      messages: merged,
      // What was shown before the part that was read has stayed.
      ...(merged[0]?.id === history.messages[0]?.id && { hasEarlier: history.hasEarlier }),
      connectionIds: connectionIds ?? history.connectionIds,
      hasSeenAccounts: history.hasSeenAccounts,
      historyStatus: 'loaded',
      historyIncomplete: history.incomplete,
    });
  }

  /** Nothing that was typed is lost: what could not be sent comes back into the draft of its conversation. */
  async giveBack(id: string, sessionId: string | null | undefined, draft: Draft): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve)); // a composer may empty itself only after it has called
    const isThere = !sessionId || this.chats.get(id).sessionId === sessionId;
    if (isThere || !this.drafts.add(id, sessionId, draft)) putBack(this.chats, id, draft);
  }

  /** What the last window was sending when it closed is no draft, if the conversation has it. */
  forgetHeard(id: string): void {
    const sent = this.chats.doubtful.get(id);
    const { historyStatus, messages, draft, draftVersion } = this.chats.get(id);
    if (historyStatus !== 'loaded') return; // nobody knows yet
    this.chats.doubtful.delete(id);
    const last = messages.findLast(({ role }) => role === 'user');
    if (!sent || last?.text !== sent.text || last.id === sent.after) return;
    if (['', sent.text].includes(draft.trim())) {
      this.chats.set(id, { ...attachmentsOf(initialState), draft: '', draftVersion: draftVersion + 1 });
    } else if (draft.startsWith(`${sent.text}\n\n`)) {
      this.chats.set(id, { draft: draft.slice(sent.text.length + 2), draftVersion: draftVersion + 1 });
    }
  }

  #adopt(id: string, sessionId: string | null): void {
    if (this.transport.adoptSession(id, sessionId)) {
      const historyResetNotice = sessionId === null ? texts.agentChanged : null;
      this.#replace(id, { ...draftOf(this.chats.get(id)), historyResetNotice });
    }
    this.chats.set(id, { sessionId, historyStatus: 'unknown' });
  }

  /** Another conversation is shown from now on. */
  #replace(id: string, change: Partial<ChatState>): void {
    this.#forgetLoad(id);
    const contextVersion = this.chats.get(id).contextVersion + 1;
    this.chats.set(id, { ...initialState, ...change, contextVersion });
  }

  #forgetLoad(id: string): void {
    this.#loads.get(id)?.stop.abort();
    this.#loads.delete(id);
  }

  /** A load that came to nothing has to be asked for again. */
  #endLoading(id: string): void {
    const isLoading = this.chats.get(id).historyStatus === 'loading';
    if (isLoading && !this.#loads.has(id)) this.chats.set(id, { historyStatus: 'unknown' });
  }
}

const texts = {
  notLoaded: 'Could not load saved conversation.',
  notRenewed: 'Could not start a new session. Your conversation is still here.',
  agentChanged:
    'The Agent changed. Your next message starts a fresh conversation. Earlier conversations are available in Recent conversations.',
} as const;
