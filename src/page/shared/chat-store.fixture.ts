import { vi } from 'vitest';
import type { ChatStore, ChatView } from './chat-store.js';
import { Store } from './store.js';

const blank: ChatView = {
  status: 'idle',
  draft: '',
  messages: [],
  progress: '',
  error: null,
  historyStatus: 'loaded',
  historyError: null,
};

/** Conversations that remember what was asked of them. A test sets their states. */
export function fakeChats() {
  const chats = new Map<string, Store<ChatView>>();
  const chat = (id: string) => {
    const store = chats.get(id) ?? new Store(blank);
    chats.set(id, store);
    return store;
  };
  return {
    contextEpoch: 0,
    onHandoff: undefined as ChatStore['onHandoff'],
    transport: { readiness: () => ({ ready: true }) },
    chat,
    get: (id: string) => chat(id).state,
    setDraft: vi.fn((id: string, draft: string) => chat(id).set({ draft })),
    keepDrafts: vi.fn(),
    prefillSuggestion: vi.fn(),
    setConnectionIds: vi.fn(),
    send: vi.fn<ChatStore['send']>(async () => {}),
    stop: vi.fn(),
    restoreConversation: vi.fn(async () => true),
    newSession: vi.fn(async () => true),
    reconcileSession: vi.fn(),
    externalSession: vi.fn(),
  } satisfies ChatStore;
}
