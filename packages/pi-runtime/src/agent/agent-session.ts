import type { ExtensionInterface } from '../extensions/interface.js';
import type { ExtensionRunner } from '../extensions/runner.js';
import { clampThinkingLevel } from '../providers/thinking.js';
import { modelHistory } from '../session/history.js';
import type { SessionManager } from '../session/manager.js';
import type { ImagePart, Message, Model, StopReason, ThinkingLevel } from '../types.js';
import { CacheWarmer, type CacheWarmingMode, type CacheWarmingStatus } from './cache-warmer.js';
import type { AgentSessionEvent, AgentSessionListener } from './events.js';
import { InputQueue } from './input-queue.js';
import { ModelCalls } from './model-calls.js';
import { requestMessages } from './request-messages.js';
import { Run } from './run.js';
import type { Agent, SessionState } from './session-state.js';

/** A model at work in one conversation. */
export class AgentSession {
  private readonly listeners = new Set<AgentSessionListener>();
  private readonly state: SessionState;
  private readonly calls: ModelCalls;
  private readonly warmer: CacheWarmer;
  private readonly leaveManager: () => void;
  private run: AbortController | undefined;
  private isDisposed = false;

  constructor(parts: Omit<SessionState, 'queue' | 'found' | 'emit'>) {
    const emit = (event: AgentSessionEvent) => {
      for (const listener of [...this.listeners]) listener(event);
    };
    const queue = new InputQueue((steering, followUp) => emit({ type: 'queue_update', steering, followUp }));
    this.state = { ...parts, queue, found: new Set(), emit };
    this.calls = new ModelCalls(this.state, (newest) => this.warmer.answered(newest));
    this.warmer = new CacheWarmer(
      async (request, signal) => (await this.calls.ask(request, 'cache_warm', signal)).message,
    );
    this.leaveManager = parts.manager.subscribe((entry) => emit({ type: 'entry_appended', entry }));

    const { agent } = parts;
    const send = agent.streamFunction;
    agent.streamFunction = (model, context, options) => {
      this.warmer.retention = options.cacheRetention ?? 'short';
      return send(model, context, options);
    };
  }

  get agent(): Agent {
    return this.state.agent;
  }
  get extensionRunner(): ExtensionRunner {
    return this.state.extensions;
  }
  get sessionManager(): SessionManager {
    return this.state.manager;
  }
  get model(): Model {
    return this.state.model;
  }
  get systemPrompt(): string {
    return this.state.systemPrompt();
  }
  /** What the model knows of the conversation. The manager has all of it. */
  get messages(): readonly Message[] {
    return requestMessages(modelHistory(this.state.manager.entries));
  }
  /** What the model was set to, as far as it can do it. */
  get thinkingLevel(): ThinkingLevel {
    return clampThinkingLevel(this.state.model, this.state.thinkingLevel) ?? 'off';
  }
  /** Whether `steer` and `followUp` still reach the model. */
  get isStreaming(): boolean {
    return this.state.queue.isOpen;
  }
  get cacheWarmingStatus(): CacheWarmingStatus {
    return this.warmer.status;
  }

  setModel(model: Model): void {
    this.state.model = model;
  }
  setThinkingLevel(level: ThinkingLevel): void {
    this.state.thinkingLevel = level;
  }
  setCacheWarmingMode(mode: CacheWarmingMode): void {
    this.warmer.setMode(mode);
  }

  subscribe(listener: AgentSessionListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Says who answers when extensions ask; nobody types into a session of mode "json". */
  async bindExtensions({ ui = {} }: { mode: 'json'; ui?: Partial<ExtensionInterface> }): Promise<void> {
    this.state.extensions.bind(ui);
  }

  /**
   * Resolves when the model has nothing more to do, also when it failed or was stopped; the answer tells which.
   * Rejects only when the conversation cannot be kept or a listener throws.
   */
  async prompt(text: string, { images = [] }: { images?: readonly ImagePart[] } = {}): Promise<StopReason> {
    if (this.isDisposed) throw new Error('The session has ended.');
    if (this.run) throw new Error('The session is at work. Use steer or followUp.');
    const controller = new AbortController();
    const run = new Run(this.state, this.calls, controller.signal);
    this.run = controller;
    this.state.queue.isOpen = true;
    this.warmer.setRunning(true);
    try {
      this.state.emit({ type: 'agent_start' });
      await run.say(text, images);
      return await run.converse();
    } finally {
      controller.abort(); // whatever a failure has left behind
      this.run = undefined;
      this.state.queue.isOpen = false;
      this.warmer.setRunning(false);
    }
  }

  /** The model reads it before its next answer. */
  async steer(text: string): Promise<'queued' | 'rejected'> {
    return this.state.queue.add('steering', text);
  }

  /** A task for when the model is done with the present one. */
  async followUp(text: string): Promise<'queued' | 'rejected'> {
    return this.state.queue.add('followUps', text);
  }

  clearQueue(): void {
    this.state.queue.clear();
  }

  /** Ends the request and the tools of the present run; its `prompt` then resolves. */
  abort(): void {
    this.run?.abort(new Error('The run was stopped.'));
  }

  dispose(): void {
    this.isDisposed = true;
    this.abort();
    this.warmer.setMode('off');
    this.leaveManager();
    this.listeners.clear();
  }
}
