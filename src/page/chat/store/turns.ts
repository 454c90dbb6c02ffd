import type { HandoffSchema } from '../../../contracts/executions/execution-outcome.js';
import type { SendOptions } from '../../shared/chat-store.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import type { ChatEvent } from '../transport/chat-event.js';
import { ChatFailure, failureText } from '../transport/chat-failure.js';
import type { ChatTransport } from '../transport/chat-transport.js';
import { type ChatState, initialState } from './chat-state.js';
import type { Chats, Work } from './chats.js';
import type { Conversations } from './conversations.js';
import { attachmentsOf, draftWith } from './drafts.js';
import { endedMessages, foldEvent } from './fold-event.js';
import { type Handoffs, resultChange } from './handoffs.js';
import type { PromptUses } from './prompt-uses.js';
import { requestOf } from './request.js';
import type { Steering } from './steering.js';
import { noThinking } from './thinking.js';
import { type Ending, emptyReply, type Turn } from './turn.js';

/** Runs the turns of all agents, at most one of each at a time. */
export class Turns {
  constructor(
    private readonly chats: Chats,
    private readonly transport: ChatTransport,
    private readonly conversations: Conversations,
    private readonly handoffs: Handoffs,
    private readonly steering: Steering,
    private readonly prompts: PromptUses,
  ) {}

  async send(
    target: ChatTarget,
    text: string,
    intent: 'conversation' | 'activation',
    handoffFrom: string | undefined,
    { includeDraftImages = true, preserveDraft = false, connectionIds, onStarted }: SendOptions,
  ): Promise<void> {
    const { id } = target;
    const isMessage = intent === 'conversation' && handoffFrom === undefined;
    const isComposed = isMessage && !preserveDraft;
    const promptId = this.prompts.selected.get(id);
    // The composer is empty by now, and the window can close while the conversation is still being read.
    let handIn = isMessage ? this.chats.hold(id, draftWith(text)) : () => {};
    const { sessionId } = this.chats.get(id);
    const { ready } = this.transport.readiness(target);
    const canBegin = ready && (!isMessage || (await this.conversations.restore(target, true)));

    // Nothing waits from here until the agent counts as busy, so of two messages at once only one gets through.
    const taken = isMessage && includeDraftImages ? attachmentsOf(this.chats.get(id)) : undefined;
    const isEmpty = !text.trim() && !taken?.draftImages.length && !taken?.draftFiles.length;
    if (!canBegin || isEmpty || this.chats.workOf(id)) {
      if (handoffFrom !== undefined) throw new ChatFailure(texts.handoffRefused);
      if (isComposed) await this.conversations.giveBack(id, sessionId, draftWith(text));
      handIn();
      return;
    }
    if (handoffFrom !== undefined) this.handoffs.attach(target, handoffFrom);
    else if (!preserveDraft) this.prompts.selected.delete(id);

    const work = this.#begin(id, handoffFrom);
    const { messages, draft, connectionIds: chosen } = this.chats.get(id);
    const request = requestOf(text, taken);
    if (isMessage) {
      const endHold = handIn;
      const after = messages.findLast(({ role }) => role === 'user')?.id;
      handIn = this.chats.hold(id, draftWith(text, taken), { text: request.text, after });
      endHold();
    }
    const now = Date.now();
    this.chats.set(id, {
      ...begun,
      messages: [...messages, request],
      startedAt: now,
      lastActivityAt: now,
      activity: [{ label: 'Request sent', at: now }],
      ...(taken && attachmentsOf(initialState)),
      // What has been typed since belongs to the next message.
      ...(handoffFrom === undefined && !preserveDraft && draft.trim() === text.trim() && { draft: '' }),
    });
    onStarted?.();

    const events = this.transport.send({
      target,
      message: request,
      intent,
      handoffFrom,
      connectionIds: connectionIds ?? chosen,
      signal: work.stop.signal,
    });
    const startsAfresh = intent === 'activation' && target.freshOnActivation;
    const wasAccepted = await this.#run(target, work, events, { request, startsAfresh, reply: emptyReply() }, () => {
      handIn();
      if (isComposed && promptId !== undefined) this.prompts.add({ target, promptId, usageId: request.id });
    });
    if (wasAccepted || !isComposed) return handIn();
    const { messages: shown, status } = this.chats.get(id);
    const unheard = shown.findIndex((message) => message.id === request.id);
    this.chats.set(id, {
      messages: unheard < 0 ? shown : shown.slice(0, unheard),
      ...(status === 'stopped' && { status: 'idle', finishedAt: null }),
    });
    await this.conversations.giveBack(id, sessionId, draftWith(text, taken));
    handIn();
  }

  /**
   * Goes on with what an execution has left that ran while the chat was not shown: work under way, a request that it has
   * handed over, the reason why it has failed.
   */
  async takeUp(target: ChatTarget, executionId: string): Promise<void> {
    const { id } = target;
    const outcome = await this.transport.outcome(executionId).catch(() => undefined); // the conversation says enough
    if (!outcome || this.chats.workOf(id)) return;
    const { status, failure, handoff } = outcome;
    if (status === 'running') return this.#follow(target, executionId);
    if (status === 'failed') this.chats.set(id, { status, error: failure?.message ?? texts.incomplete });
    if (status !== 'succeeded' || !handoff) return;
    const asked = this.chats.get(id).messages.find((message) => message.executionId === executionId);
    await this.handoffs.takeUp(target, executionId, handoff, asked?.text ?? '');
  }

  async #follow(target: ChatTarget, executionId: string): Promise<void> {
    const { id } = target;
    const { messages } = this.chats.get(id);
    const request = messages.findLast(({ role }) => role === 'user') ?? { id: '', role: 'user', text: '' };
    const own = messages.findLast((message) => message.executionId === executionId && message.role === 'assistant');
    const work = this.#begin(id);
    this.chats.set(id, { ...begun, startedAt: null, lastActivityAt: null, activity: [] });
    const events = this.transport.follow(target, executionId, work.stop.signal);
    const isNamed = request.kind !== 'pending'; // else the agent has yet to hear it
    await this.#run(target, work, events, { request, isNamed, reply: own ?? emptyReply() });
  }

  /** Asks the agent to stop. It counts as busy until the host says that it has. */
  stop(agentId: string): void {
    const work = this.chats.workOf(agentId);
    if (!work) return;
    const stopping = { status: 'stopping', progress: 'Stopping…' } as const;
    if (work.handoffId !== undefined) this.handoffs.report(work.handoffId, stopping);
    this.chats.set(agentId, stopping);
    work.stop.abort();
  }

  #begin(agentId: string, handoffId?: string): Work {
    this.conversations.epoch++;
    const { hasSeenAccounts } = this.chats.get(agentId);
    const work = this.chats.begin(agentId, handoffId);
    this.chats.set(agentId, { hasSeenAccounts: hasSeenAccounts || undefined }); // the turn can come to see some
    return work;
  }

  /** Resolves when nothing is left to do, with whether the host had accepted the turn. */
  async #run(
    target: ChatTarget,
    work: Work,
    events: AsyncIterable<ChatEvent>,
    first: Turn,
    onAccepted?: () => void,
  ): Promise<boolean> {
    const { id } = target;
    const { signal } = work.stop;
    let turn = first;
    let ending: Ending = 'failed';
    let error: string = texts.incomplete;
    let handoff: HandoffSchema | undefined;
    try {
      for await (const event of events) {
        turn = this.#fold(id, work, turn, event);
        if (event.type === 'accepted') onAccepted?.();
        else if (event.type === 'handoff') handoff = event.handoff;
        else if (event.type === 'completed') ending = 'succeeded';
        else if (event.type === 'cancelled') ending = 'cancelled';
      }
    } catch (cause) {
      error = failureText(cause, error);
    }
    this.#end(id, work, turn, ending, signal.aborted ? texts.stopUnconfirmed : error);
    const { executionId, request } = turn;
    if (executionId === undefined) return false;

    // The agent is idle by now, and may get its next message while the saved conversation is read.
    await this.conversations.restore(target, true);
    if (await this.steering.settle(id, executionId)) await this.conversations.restore(target, true);
    if (handoff && !signal.aborted) await this.handoffs.passOn(target, executionId, handoff, request.text);
    return true;
  }

  #fold(id: string, { handoffId }: Work, turn: Turn, event: ChatEvent): Turn {
    const live = { chat: this.chats.get(id), turn };
    const next = foldEvent(live, event, Date.now());
    this.chats.set(id, next.chat);
    if (handoffId !== undefined && next !== live) {
      this.handoffs.report(handoffId, resultChange(event, next.turn.reply));
      if (event.type === 'accepted') this.handoffs.update(handoffId, { status: 'accepted' });
    }
    return next.turn;
  }

  #end(id: string, { handoffId }: Work, turn: Turn, ending: Ending, failure: string): void {
    const error = ending === 'failed' ? failure : null;
    this.chats.set(id, {
      status: statuses[ending],
      error,
      progress: '',
      finishedAt: Date.now(),
      messages: endedMessages({ chat: this.chats.get(id), turn }, ending),
    });
    if (handoffId !== undefined) {
      this.handoffs.report(handoffId, { status: ending, progress: '', ...(error && { error }) });
      if (error && turn.executionId === undefined) this.handoffs.update(handoffId, { status: 'failed', error });
    }
    this.conversations.settle(id);
  }
}

const begun = {
  ...noThinking,
  status: 'running',
  error: null,
  finishedAt: null,
  progress: 'Working…',
  progressActivity: { category: 'think', status: 'running' },
  suggestion: null,
  liveMessages: [],
  messageError: null,
  historyResetNotice: null, // it tells of the next message
} as const satisfies Partial<ChatState>;

const statuses = { succeeded: 'idle', cancelled: 'stopped', failed: 'failed' } as const;

const texts = {
  handoffRefused: 'The specialist could not start. Your original request remains in its source conversation.',
  stopUnconfirmed:
    'Could not confirm that the execution stopped. It may still be running; check its status before starting again.',
  incomplete:
    'The response could not be completed. Any text above may be incomplete. Try again when the connection is available.',
} as const;
