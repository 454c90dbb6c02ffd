import { use } from 'react';
import type { ChatView } from '../../shared/chat-store.js';
import { ConnectionAssistantContext } from '../../shared/screen-navigation.js';
import { type Facts, useStore } from '../../shared/store.js';

const silence: Facts<ChatView> = {
  state: {
    status: 'idle',
    draft: '',
    messages: [],
    progress: '',
    error: null,
    historyStatus: 'loaded',
    historyError: null,
  },
  subscribe: () => () => {},
};

/** Draws the view again when the selected part of the chat with the assistant changes. */
export function useAssistantChat<Part>(select: (chat: Readonly<ChatView>) => Part): Part {
  const assistant = use(ConnectionAssistantContext);
  return useStore(assistant?.store.chat(assistant.target.id) ?? silence, select);
}
