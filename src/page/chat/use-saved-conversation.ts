import { useEffect } from 'react';
import { useChat, useConversation } from './conversation.js';

/** Has the saved conversation loaded: when the screen opens, and whenever the one that it shows may be out of date. */
export function useSavedConversation(): void {
  const { store, target } = useConversation();
  const isUnknown = useChat(({ historyStatus }) => historyStatus === 'unknown');
  const hasFailed = useChat(({ historyStatus }) => historyStatus === 'failed');
  const status = useChat((chat) => chat.status);
  const context = useChat(({ contextVersion }) => contextVersion);
  const { id } = target; // the same agent, however often its record is read
  useEffect(() => void store.restoreConversation(target, true), [store, id]);
  // A load is refused while the agent is at work, so each change is a reason to ask again.
  useEffect(() => {
    if (isUnknown) void store.restoreConversation(target);
  }, [store, id, isUnknown, status, context]);
  // Whatever was in the way, such as the sleep of the computer, may be over when the user comes back.
  useEffect(() => {
    if (!hasFailed) return;
    const retry = () => void store.restoreConversation(target, true);
    addEventListener('focus', retry);
    return () => removeEventListener('focus', retry);
  }, [store, id, hasFailed]);
}
