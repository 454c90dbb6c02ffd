import { type ReactNode, use } from 'react';
import { ForeignPictures } from '../shared/images/foreign-pictures.js';
import { useStore } from '../shared/store.js';
import { rowOf, useFact } from '../shared/workspace.js';
import { useChats } from './use-chats.js';

interface Props {
  agentId: string;
  /** What stands in here was said in another conversation than the one that its chat shows by now. */
  isElsewhere?: boolean;
  children: ReactNode;
}

/**
 * Around what an agent says and makes. Foreign pictures wait there if data of accounts can be in its conversation. As long as
 * nobody knows, as during a turn, they wait if any agent can draw on an account, since one plans tasks for another; also
 * until the settings are known, and where those of the agent wait that has passed the task on.
 */
export function AgentPictures({ agentId, isElsewhere = false, children }: Props) {
  const isAround = use(ForeignPictures) === 'ask';
  const mayUse = useFact(
    (state) =>
      !rowOf(state, agentId) || state.agents.some(({ allowedConnectionIds }) => allowedConnectionIds.length > 0),
  );
  const chat = useChats().chat(agentId);
  const uses = useStore(chat, ({ connectionIds }) => Boolean(connectionIds?.length));
  const hasSeen = useStore(chat, ({ hasSeenAccounts }) => hasSeenAccounts);
  const mustAsk = hasSeen === undefined || (isElsewhere && !hasSeen) ? mayUse || uses : hasSeen;
  return <ForeignPictures value={isAround || mustAsk ? 'ask' : 'load'}>{children}</ForeignPictures>;
}
