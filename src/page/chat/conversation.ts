import { createContext, type RefObject, use } from 'react';
import type { ModelTierSchema } from '../../contracts/models/provider.js';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import type { ChatTarget } from '../shared/chat-target.js';
import { type Store, useStore } from '../shared/store.js';
import type { ChatState } from './store/chat-state.js';
import type { ChatStore } from './store/chat-store.js';
import type { HandoffRecord } from './store/handoff-record.js';
import type { EndKeeper } from './thread/end-keeper.js';

/** A control that calls something optional is shown only when that is given. */
export interface AgentChatProps {
  target: ChatTarget;
  store: ChatStore;
  defaultTier: ModelTierSchema;
  onPreview?: (path: string, sha?: string) => void;
  onAnalyse?: (executionId: string) => void;
  /** Opens the improvement of the agent, or of one of its results. */
  onImprove?: (executionId?: string) => void;
  onOpenConversation: (agentId: string) => void;
  onConfiguration: () => void;
  /** The agent that the application suggested, when it can be talked to. */
  suggestionTarget?: (agentId: string) => AgentDirectoryRow | undefined;
  onOpenSuggestion?: (agent: AgentDirectoryRow, text: string) => void;
  onBack?: () => void;
  onOutput?: () => void;
}

/** What every part of the screen knows of the conversation that it belongs to. */
export interface Conversation extends AgentChatProps {
  readonly chat: Store<ChatState>;
  /** The target as the user knows it. */
  readonly name: string;
  readonly readiness: { ready: boolean; reason?: string };
  readonly view: EndKeeper;
  readonly input: RefObject<HTMLTextAreaElement | null>;
}

export const ConversationContext = createContext<Conversation | undefined>(undefined);

export function useConversation(): Conversation {
  const conversation = use(ConversationContext);
  if (!conversation) throw new Error('This view belongs into a conversation.');
  return conversation;
}

/** Draws the view again when the selected part of the chat's state changes. */
export const useChat = <Part>(select: (state: ChatState) => Part): Part => useStore(useConversation().chat, select);

export const isRunning = ({ status }: ChatState): boolean => status === 'running' || status === 'stopping';

/** The request that another agent has passed on last. */
export function useIncomingHandoff(): HandoffRecord | undefined {
  const { target } = useConversation();
  return useChat(({ handoffs }) => handoffs.findLast(({ destination }) => destination.id === target.id));
}
