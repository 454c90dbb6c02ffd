import type { ExtensionRunner } from '../extensions/runner.js';
import type { SessionManager } from '../session/manager.js';
import type { Model, StreamFunction, ThinkingLevel, Tool } from '../types.js';
import type { AgentSessionEvent } from './events.js';
import type { InputQueue } from './input-queue.js';

/** What the parts of one session share. */
export interface SessionState {
  model: Model;
  thinkingLevel: ThinkingLevel;
  readonly agent: Agent;
  systemPrompt(): string;
  /** How often a failed request is repeated. */
  readonly retries: number;
  readonly manager: SessionManager;
  readonly extensions: ExtensionRunner;
  readonly queue: InputQueue;
  /** The names of deferred tools that the model has searched for. */
  readonly found: Set<string>;
  /** Rejects when the signal fires. */
  sleep(milliseconds: number, signal: AbortSignal): Promise<unknown>;
  emit(event: AgentSessionEvent): void;
}

/** The tools that requests tell the model of. */
export const offeredTools = ({ agent, found }: Pick<SessionState, 'agent' | 'found'>): Tool[] =>
  agent.tools.filter(({ name, isDeferred }) => !isDeferred || found.has(name));

export interface Agent {
  /** Every request of the session goes through it. Replace it to look at requests, to change or to refuse them. */
  streamFunction: StreamFunction;
  readonly tools: readonly Tool[];
}
