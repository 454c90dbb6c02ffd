import { useStore } from '../shared/store.js';
import { rowOf, useFact } from '../shared/workspace.js';
import { useChats } from './use-chats.js';

/** For `ForeignPictures`: whether the conversation with this agent can draw on a connected account. */
export function useForeignPictures(agentId: string): 'load' | 'ask' {
  const mayUse = useFact((state) => Boolean(rowOf(state, agentId)?.connections?.length));
  const uses = useStore(useChats().chat(agentId), ({ connectionIds }) => Boolean(connectionIds?.length));
  return mayUse || uses ? 'ask' : 'load';
}
