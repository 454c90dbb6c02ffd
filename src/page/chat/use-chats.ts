import { useFact } from '../shared/workspace.js';
import { ChatStore } from './store/chat-store.js';

/** The chats of the workspace, with all that a conversation needs of them. */
export function useChats(): ChatStore {
  const chats = useFact((state) => state.chats);
  if (!(chats instanceof ChatStore)) throw new Error('These chats were made for another screen.');
  return chats;
}
