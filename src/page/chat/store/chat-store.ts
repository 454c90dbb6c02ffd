import { ChatFilesSchema, ChatImagesSchema } from '../../../contracts/executions/attachments.js';
import type { SendOptions, ChatStore as WorkspaceChats } from '../../shared/chat-store.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import type { Store } from '../../shared/store.js';
import { keepDrafts } from '../keep-drafts.js';
import type { ChatTransport } from '../transport/chat-transport.js';
import type { ChatState } from './chat-state.js';
import { Chats } from './chats.js';
import { Conversations } from './conversations.js';
import { draftOf, hasAttachments, type KeptDraft, putBack, withBefore } from './drafts.js';
import { type ContinueHandoff, Handoffs } from './handoffs.js';
import { LeftDrafts } from './left-drafts.js';
import { PromptUses } from './prompt-uses.js';
import { Steering } from './steering.js';
import { Turns } from './turns.js';

/**
 * The chats of one workspace. Views read the state of a chat and call these members; everything that can go wrong
 * becomes a text in that state, unless a member says that it rejects.
 *
 *     const messages = useStore(chats.chat(agentId), (chat) => chat.messages);
 */
export class ChatStore implements WorkspaceChats {
  readonly #chats = new Chats();
  readonly #handoffs: Handoffs;
  readonly #leftDrafts = new LeftDrafts();
  readonly #prompts: PromptUses;
  readonly #steering: Steering;
  readonly #conversations: Conversations;
  readonly #turns: Turns;

  constructor(
    /** For what concerns no chat's state: readiness, the list of conversations. */
    readonly transport: ChatTransport,
  ) {
    this.#handoffs = new Handoffs(this.#chats, transport);
    this.#prompts = new PromptUses(this.#chats, transport);
    this.#steering = new Steering(this.#chats, transport);
    this.#conversations = new Conversations(this.#chats, transport, this.#leftDrafts, (target, executionId) => {
      void this.#turns.takeUp(target, executionId);
    });
    this.#turns = new Turns(this.#chats, transport, this.#conversations, this.#handoffs, this.#steering, this.#prompts);
  }

  /** The state of one chat, to be read and subscribed to. Only members of this store change it. */
  chat(agentId: string): Store<ChatState> {
    return this.#chats.store(agentId);
  }

  /** The state of one chat as it is now. */
  get(agentId: string): ChatState {
    return this.#chats.get(agentId);
  }

  // The draft

  /** Replaces the draft. An empty one forgets the prompt example that it began with. */
  setDraft(agentId: string, text: string): void {
    if (!text.trim()) this.clearGuidanceSelection(agentId);
    this.syncComposerDraft(agentId, text);
  }

  /** For every change of the composer's text, its own emptying included, which keeps the example for the turn. */
  syncComposerDraft(agentId: string, text: string): void {
    this.#chats.set(agentId, { draft: text });
  }

  /** Puts a text into the draft, below what is there, and has the composer show it. */
  prefillSuggestion(agentId: string, text: string): void {
    this.clearGuidanceSelection(agentId);
    const { draft, draftVersion } = this.get(agentId);
    const isFree = !draft.trim() || draft === text;
    this.#chats.set(agentId, { draft: isFree ? text : `${draft}\n\n${text}`, draftVersion: draftVersion + 1 });
  }

  /** From now on drafts outlast the window. What the last window of this workspace has kept comes back. */
  keepDrafts(workspace: string | null): void {
    keepDrafts(this, workspace);
  }

  /** All that is being written, also in conversations that the user has left. */
  keptDrafts(): KeptDraft[] {
    const current = this.#chats.ids().map((agentId) => {
      const unsent = this.#chats.unsentOf(agentId);
      const draft = unsent.reduceRight((later, said) => withBefore(later, said.draft), draftOf(this.get(agentId)));
      const { sent } = unsent.find((said) => said.sent) ?? {};
      return { agentId, draft, ...(sent && { sent }) };
    });
    return [...current, ...this.#leftDrafts.all()].filter(({ draft }) => draft.draft.trim() || hasAttachments(draft));
  }

  /** Puts back what was being written when the last window closed. */
  returnDraft({ agentId, sessionId, draft, sent }: KeptDraft): void {
    if (sent) this.#chats.doubtful.set(agentId, sent);
    if (sessionId === undefined) putBack(this.#chats, agentId, draft);
    else this.#leftDrafts.leave(agentId, sessionId, draft);
    if (sent) this.#conversations.forgetHeard(agentId); // files come back later than words
  }

  /** Calls the listener after every change of a draft, whoever changes it. */
  watchDrafts(listener: () => void): void {
    this.#chats.onDraft = listener;
  }

  /** Replaces the attached images; nothing happens while the agent is busy. Throws when they are not fit to be sent. */
  setImages(agentId: string, images: ChatState['draftImages']): void {
    if (!this.#chats.workOf(agentId)) this.#chats.set(agentId, { draftImages: ChatImagesSchema.parse(images) });
  }

  /** `setImages` for files of other kinds. */
  setFiles(agentId: string, files: ChatState['draftFiles']): void {
    if (!this.#chats.workOf(agentId)) this.#chats.set(agentId, { draftFiles: ChatFilesSchema.parse(files) });
  }

  /** Chooses the accounts of the next turns; nothing happens while the agent is busy. */
  setConnectionIds(agentId: string, ids: readonly string[]): void {
    if (!this.#chats.workOf(agentId)) this.#chats.set(agentId, { connectionIds: [...ids] });
  }

  /** Notes which prompt example the draft began with, so that its use is counted when it is sent. */
  selectGuidance(agentId: string, promptId: string): void {
    this.#prompts.selected.set(agentId, promptId);
  }

  /** What comes next has nothing to do with the example. */
  clearGuidanceSelection(agentId: string): void {
    this.#prompts.selected.delete(agentId);
  }

  /** Tells the host again of uses that it could not count. */
  retryGuidanceUsage(agentId: string): Promise<void> {
    return this.#prompts.record(agentId);
  }

  /** The user does not want to talk to the agent that was suggested. */
  dismissSuggestion(agentId: string): void {
    this.#chats.set(agentId, { suggestion: null });
  }

  // Turns

  /**
   * Sends a message, or runs the agent's saved task, and resolves when the turn and all that follows from it are over.
   * What cannot be sent comes back into the draft. Rejects only when a specialist cannot take over a handoff.
   */
  send(
    target: ChatTarget,
    text: string,
    intent: 'conversation' | 'activation' = 'conversation',
    handoffFrom?: string,
    options: SendOptions = {},
  ): Promise<void> {
    return this.#turns.send(target, text, intent, handoffFrom, options);
  }

  /** Adds to the running turn: "steer" for its next step, "followUp" for afterwards. True when the host has taken it. */
  submitMessage(target: ChatTarget, text: string, mode: 'steer' | 'followUp'): Promise<boolean> {
    return this.#steering.submit(target, text, mode);
  }

  /** Asks the agent to stop. The chat shows "stopping" until the host says that it has. */
  stop(agentId: string): void {
    this.#turns.stop(agentId);
  }

  /** Stops the specialist that works on this handoff, and nothing else that it does. */
  stopHandoff(handoffId: string): void {
    const agentId = this.#chats.workerOn(handoffId);
    if (agentId !== undefined) this.#turns.stop(agentId);
  }

  /** Lets a specialist go on with what the assistant has passed on. */
  get onHandoff(): ContinueHandoff | undefined {
    return this.#handoffs.onHandoff;
  }

  set onHandoff(goOn: ContinueHandoff | undefined) {
    this.#handoffs.onHandoff = goOn;
  }

  // Conversations

  /** Loads the saved conversation, if it has to be or with `refresh`. True when the chat shows it. */
  restoreConversation(target: ChatTarget, refresh = false): Promise<boolean> {
    return this.#conversations.restore(target, refresh);
  }

  /**
   * Reads what stands before the first message. `show` gets what adds it, so that the view can keep its place. Rejects
   * with the reason.
   */
  loadEarlier(target: ChatTarget, show: (draw: () => void) => void): Promise<void> {
    return this.#conversations.loadEarlier(target, show);
  }

  /** Shows another saved conversation, with the draft that was left there. Rejects with the reason when it cannot. */
  selectConversation(target: ChatTarget, sessionId: string): Promise<void> {
    this.clearGuidanceSelection(target.id);
    return this.#conversations.select(target, sessionId);
  }

  /** Begins an empty conversation. False when the agent is busy or the host refuses. */
  async newSession(target: ChatTarget, preserveDraft = false): Promise<boolean> {
    const isNew = await this.#conversations.renew(target, preserveDraft);
    if (isNew && !preserveDraft) this.clearGuidanceSelection(target.id);
    return isNew;
  }

  /** Read it before the list of the agents, and pass it to `reconcileSession` with what the list says. */
  get contextEpoch(): number {
    return this.#conversations.epoch;
  }

  /** Takes over which conversation an agent is in, unless something has changed since `observedEpoch`. */
  reconcileSession(agentId: string, sessionId: string | null, observedEpoch: number): void {
    this.#conversations.reconcile(agentId, sessionId, observedEpoch);
  }

  /** Takes over a conversation that the host has announced, at the end of the turn if one runs. */
  externalSession(agentId: string, sessionId: string | null): void {
    this.#conversations.announce(agentId, sessionId);
  }
}
