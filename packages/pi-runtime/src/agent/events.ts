import type { SessionEntry } from '../session/entries.js';
import type { AssistantMessage, Message, StreamEvent, ToolResult } from '../types.js';

export type MessageUpdate = Extract<
  StreamEvent,
  { type: 'thinking_start' | 'thinking_delta' | 'thinking_end' | 'text_delta' }
>;

export type AgentSessionEvent =
  | { readonly type: 'agent_start' }
  /** An answer is still empty here. */
  | { readonly type: 'message_start'; readonly message: Message }
  | { readonly type: 'message_update'; readonly part: MessageUpdate }
  /** The message is complete. Its entry follows when all listeners have returned. */
  | { readonly type: 'message_end'; readonly message: Message }
  | {
      readonly type: 'tool_execution_start';
      readonly toolCallId: string;
      readonly toolName: string;
      readonly args: Readonly<Record<string, unknown>>;
    }
  | {
      readonly type: 'tool_execution_end';
      readonly toolCallId: string;
      readonly toolName: string;
      readonly result: ToolResult;
      readonly isError: boolean;
    }
  /**
   * An answer has failed and is asked for again, not before `at` in milliseconds since 1970. What was heard of it
   * counts no more: another `message_start` follows in place of its `message_end`.
   */
  | { readonly type: 'retry'; readonly message: AssistantMessage; readonly at: number }
  /** The provider has sent nothing for a minute. */
  | { readonly type: 'silence' }
  /** An answer and the tools that it called are done. */
  | { readonly type: 'turn_end'; readonly message: AssistantMessage }
  | { readonly type: 'queue_update'; readonly steering: readonly string[]; readonly followUp: readonly string[] }
  | { readonly type: 'entry_appended'; readonly entry: SessionEntry };

/** What it throws ends the run: `prompt` rejects with it. */
export type AgentSessionListener = (event: AgentSessionEvent) => void;
