import { type ReactNode, use } from 'react';
import { ForeignPictures } from '../shared/images/foreign-pictures.js';
import { useStore } from '../shared/store.js';
import { rowOf, useFact } from '../shared/workspace.js';
import { useChats } from './use-chats.js';

interface Props {
  agentId: string;
  children: ReactNode;
}

/**
 * Around what an agent says and makes. Foreign pictures wait there if any agent can draw on a connected account, since one
 * plans tasks for another; also until the settings are known, and where those of the agent wait that has passed the task on.
 */
export function AgentPictures({ agentId, children }: Props) {
  const isAround = use(ForeignPictures) === 'ask';
  const mayUse = useFact(
    (state) =>
      !rowOf(state, agentId) || state.agents.some(({ allowedConnectionIds }) => allowedConnectionIds.length > 0),
  );
  const uses = useStore(useChats().chat(agentId), ({ connectionIds }) => Boolean(connectionIds?.length));
  return <ForeignPictures value={isAround || mayUse || uses ? 'ask' : 'load'}>{children}</ForeignPictures>;
}
