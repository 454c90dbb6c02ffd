import { useEffect } from 'react';
import { useChat, useConversation } from './conversation.js';

/** Has the saved conversation loaded: when the screen opens, and whenever the one that it shows may be out of date. */
export function useSavedConversation(): void {
  const { store, target } = useConversation();
  const isUnknown = useChat(({ historyStatus }) => historyStatus === 'unknown');
  const status = useChat((chat) => chat.status);
  const context = useChat(({ contextVersion }) => contextVersion);
  const { id } = target; // the same agent, however often its record is read
  useEffect(() => void store.restoreConversation(target, true), [store, id]);
  // A load is refused while the agent is at work, so each change is a reason to ask again.
  useEffect(() => {
    if (isUnknown) void store.restoreConversation(target);
  }, [store, id, isUnknown, status, context]);
}
