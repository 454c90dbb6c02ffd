import { onTestFinished, vi } from 'vitest';
import { ChatHost, navigator } from '../chat-host.fixture.js';
import { createDesktopTransport } from '../transport/desktop-transport.js';
import { ChatStore } from './chat-store.js';

/** A chat store on a scripted host, with the clock in the test's hand. */
export function openChats(host = new ChatHost()) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const chats = new ChatStore(createDesktopTransport(host.api, () => ({ ready: true })));
  host.api.onAgentStateChanged(({ agentId, sessionId }) => {
    if (sessionId) chats.externalSession(agentId, sessionId);
  });
  return {
    host,
    chats,
    chat: () => chats.get(navigator.id),
    texts: () => chats.get(navigator.id).messages.map(({ text }) => text),
    /** Lets everything happen that waits for no event. */
    settle: (ms = 20) => vi.advanceTimersByTimeAsync(ms),
  };
}

/** An answer that arrives when the test says so. */
export function held<Value>() {
  let release: (value: Value) => void = () => {};
  const answer = new Promise<Value>((resolve) => {
    release = resolve;
  });
  return { answer, release };
}
