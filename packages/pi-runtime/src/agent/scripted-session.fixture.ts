import { ExtensionRunner } from '../extensions/runner.js';
import { answerOf } from '../providers/outcome.js';
import { SessionManager } from '../session/manager.js';
import type { AssistantMessage, Context, Model, StreamEvent, StreamFunction, StreamOptions, Tool } from '../types.js';
import { AgentSession } from './agent-session.js';
import type { AgentSessionEvent } from './events.js';
import type { SessionState } from './session-state.js';

export const scriptedModel: Model = {
  provider: 'openai',
  id: 'scripted',
  name: 'Scripted',
  api: 'openai-completions',
  baseUrl: 'http://127.0.0.1/v1',
  input: ['text', 'image'],
  reasoning: false,
  contextWindow: 200_000,
  maxTokens: 8192,
  cost: { input: 10, output: 0, cacheRead: 1, cacheWrite: 0 },
  promptCache: { short: 300 },
};

export interface ScriptedAnswer extends Partial<AssistantMessage> {
  readonly advice?: Partial<Extract<StreamEvent, { type: 'done' }>>;
}

export const says = (text = 'Well.', more: ScriptedAnswer = {}): ScriptedAnswer => ({
  content: [{ type: 'text', text }],
  ...more,
});
/** Gives each call the same id, as some providers do. */
export const calls = (name: string, args: Record<string, unknown> = {}): ScriptedAnswer => ({
  content: [{ type: 'toolCall', id: 'call_0', name, arguments: args }],
  stopReason: 'toolUse',
});
export const fails = (errorMessage: string, advice: ScriptedAnswer['advice'] = {}): ScriptedAnswer => ({
  stopReason: 'error',
  errorMessage,
  advice,
});

export interface ScriptedOptions {
  readonly tools?: readonly Tool[];
  readonly retries?: number;
  readonly manager?: SessionManager;
  readonly model?: Model;
  /** How long the session waits between two attempts; not at all by default. */
  readonly sleep?: SessionState['sleep'];
}

/** For tests: a session whose model gives one answer after the other, without a provider. */
export function scriptedSession(answers: (ScriptedAnswer | StreamFunction)[], options: ScriptedOptions = {}) {
  const {
    tools = [],
    retries = 3,
    manager = SessionManager.inMemory('/'),
    model = scriptedModel,
    sleep = async () => {},
  } = options;
  const requests: (Context & Pick<StreamOptions, 'maxTokens'>)[] = [];
  const streamFunction: StreamFunction = async function* (asked, context, settings) {
    requests.push({ ...context, maxTokens: settings.maxTokens });
    await settings.onPayload?.({ count: context.messages.length }, asked);
    settings.onResponse?.({ status: 200, headers: {} });
    const answer = answers.shift() ?? says();
    if (typeof answer === 'function') yield* answer(asked, context, settings);
    else yield* stream(asked, answer);
  };
  const extensions = new ExtensionRunner();
  const session = new AgentSession({
    model,
    thinkingLevel: 'off',
    agent: { streamFunction, tools },
    systemPrompt: () => 'Be brief.',
    retries,
    manager,
    extensions,
    sleep,
  });
  const events: AgentSessionEvent[] = [];
  session.subscribe((event) => events.push(event));
  return { session, requests, events, extensions, manager };
}

/** An answer as a provider streams it. */
export async function* stream(model: Model, { advice, ...given }: ScriptedAnswer): AsyncGenerator<StreamEvent> {
  const message = answerOf(model, given);
  for (const [index, part] of message.content.entries()) {
    if (part.type === 'text') yield { type: 'text_delta', index, delta: part.text };
    if (part.type !== 'thinking') continue;
    yield { type: 'thinking_start', index };
    yield { type: 'thinking_delta', index, delta: part.thinking };
    yield { type: 'thinking_end', index, thinking: part.thinking };
  }
  yield { type: 'done', message, retryable: false, ...advice };
}
