/** The words that every module of this package shares: models, messages, streams, tools. */

export const THINKING_LEVELS = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'] as const;
export type ThinkingLevel = (typeof THINKING_LEVELS)[number];

export type CacheRetention = 'none' | 'short' | 'long';

/** The wire formats in which a provider can be spoken to. */
export const APIS = [
  'openai-completions',
  'openai-responses',
  'openai-codex-responses',
  'anthropic-messages',
  'google-generative-ai',
  'mistral-conversations',
] as const;
export type Api = (typeof APIS)[number];

/** US dollars for a million tokens. */
export interface Prices {
  readonly input: number;
  readonly output: number;
  readonly cacheRead: number;
  readonly cacheWrite: number;
}

export interface Model {
  readonly provider: string;
  readonly id: string;
  readonly name: string;
  readonly api: Api;
  readonly baseUrl: string;
  readonly input: readonly ('text' | 'image')[];
  readonly reasoning: boolean;
  readonly contextWindow: number;
  readonly maxTokens: number;
  readonly cost: Prices;
  /** What requests of more than `above` tokens cost instead, the shortest first. */
  readonly longCost?: readonly { readonly above: number; readonly cost: Prices }[];
  /** Seconds that a cached prompt prefix lives, for each retention that the provider has. */
  readonly promptCache?: { readonly short?: number; readonly long?: number };
}

/** What a provider attached to a part (signatures, encrypted reasoning, item ids) and wants back unchanged. */
export type ProviderMetadata = Record<string, Record<string, unknown>>;

export interface TextPart {
  type: 'text';
  /** In a conversation that is kept in a file, only the beginning of a long result; requests hold all of it again. */
  text: string;
  /** The file beside the conversation that has the whole text. */
  whole?: { sha256: string; length: number; bytes: number };
  meta?: ProviderMetadata;
}
export interface ThinkingPart {
  type: 'thinking';
  thinking: string;
  meta?: ProviderMetadata;
}
/**
 * `data` is base64. A conversation that is kept in a file has the bytes beside it, and "sha256:" with their hash in
 * their place; requests hold the bytes again.
 */
export interface ImagePart {
  type: 'image';
  data: string;
  mimeType: string;
}
export interface ToolCallPart {
  type: 'toolCall';
  id: string;
  name: string;
  arguments: Record<string, unknown>;
  /** The answer reached its limit in the middle of the arguments, which are left out: there is nothing to run. */
  isCut?: true;
  /** How the arguments begin when they are no JSON object. Then there is nothing to run either. */
  unread?: string;
  meta?: ProviderMetadata;
}

export interface Usage {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
  totalTokens: number;
  cost: { input: number; output: number; cacheRead: number; cacheWrite: number; total: number };
}

export type StopReason = 'stop' | 'toolUse' | 'length' | 'error' | 'aborted';

export interface UserMessage {
  role: 'user';
  content: string | (TextPart | ImagePart)[];
  timestamp: number;
}
export interface AssistantMessage {
  role: 'assistant';
  content: (TextPart | ThinkingPart | ToolCallPart)[];
  provider: string;
  model: string;
  api: Api;
  stopReason: StopReason;
  errorMessage?: string;
  usage: Usage;
  timestamp: number;
}
export interface ToolResultMessage {
  role: 'toolResult';
  toolCallId: string;
  toolName: string;
  content: (TextPart | ImagePart)[];
  isError: boolean;
  timestamp: number;
}
export type Message = UserMessage | AssistantMessage | ToolResultMessage;

/** What a model is shown for one answer. */
export interface Context {
  readonly systemPrompt: string;
  readonly messages: readonly Message[];
  readonly tools: readonly ToolSchema[];
}

export interface ToolSchema {
  readonly name: string;
  readonly description: string;
  /** A JSON Schema document of the arguments. */
  readonly parameters: Record<string, unknown>;
}

export interface StreamOptions {
  /** Every request of this answer goes through it. */
  fetch?: typeof globalThis.fetch;
  thinkingLevel?: ThinkingLevel;
  maxTokens?: number;
  /** A stable name of the conversation, for providers that route by it to keep their cache. */
  sessionId?: string;
  cacheRetention?: CacheRetention;
  env?: Record<string, string>;
  transport?: 'sse';
  /** Sees the body that goes out; may replace it by what it returns, or refuse by throwing. */
  onPayload?: (payload: unknown, model: Model) => unknown | Promise<unknown>;
  onResponse?: (response: { status: number; headers: Record<string, string> }) => void;
  /** Nothing has come for a minute. Called once for each silence. */
  onSilence?: () => void;
  signal?: AbortSignal;
}

export type StreamEvent =
  /** What was told of the answer so far is void: it comes again, as thinking. */
  | { type: 'restart' }
  | { type: 'thinking_start'; index: number }
  | { type: 'thinking_delta'; index: number; delta: string }
  /** `thinking` is the whole text of the part. */
  | { type: 'thinking_end'; index: number; thinking: string }
  | { type: 'text_start'; index: number }
  | { type: 'text_delta'; index: number; delta: string }
  | { type: 'text_end'; index: number; text: string }
  | { type: 'toolcall_end'; index: number; toolCall: ToolCallPart }
  /** Last event of every stream. A failure or an abort is a message too: `stopReason` and `errorMessage` tell. */
  | ({ type: 'done'; message: AssistantMessage } & RetryAdvice);

/** For whoever may ask again after a failure. */
export interface RetryAdvice {
  /** "once": the same again would help no more than that. */
  retryable: boolean | 'once';
  retryAfterMs?: number;
  contextOverflow?: boolean;
}

/** Asks a model for one answer. It never throws: what goes wrong is told by the final message. */
export type StreamFunction = (model: Model, context: Context, options: StreamOptions) => AsyncIterable<StreamEvent>;

export interface ToolResult {
  content: (TextPart | ImagePart)[];
  /** For the program that shows the call; the model never sees it. */
  details?: unknown;
  /** The call failed, and this result tells more of it than an error's message could. */
  isError?: boolean;
  /** The result as data, for programs that call tools. */
  structuredContent?: Record<string, unknown>;
}

/** A failure is told by throwing, or by `isError`: the model reads the message and goes on. */
export interface Tool extends ToolSchema {
  readonly label: string;
  /** Rules for using the tool that go into the system prompt of sessions that have it. */
  readonly promptGuidelines?: readonly string[];
  /** Its calls wait for each other, also those of a script that makes several at once. */
  readonly executionMode?: 'sequential';
  /** The tool refuses wrong arguments itself, in better words than the runtime finds for its parameters. */
  readonly checksArguments?: true;
  /** Requests leave the tool out until the model has searched for it: one of very many would only cost room. */
  readonly isDeferred?: boolean;
  /** `others` is there in a run of a session. */
  execute(
    callId: string,
    args: Record<string, unknown>,
    signal?: AbortSignal,
    others?: SessionTools,
  ): Promise<ToolResult>;
}

/** All tools of a session, for those among them that work with the others. */
export interface SessionTools {
  readonly all: readonly Tool[];
  /**
   * Runs a call as if the model had made it, with the same checks and events, under an id of its own. Rejects when the
   * run is stopped.
   */
  call(name: string, args: Record<string, unknown>, signal: AbortSignal): Promise<ToolResult & { isError: boolean }>;
  /** From the next request on, the model sees these tools. */
  show(names: readonly string[]): void;
}
