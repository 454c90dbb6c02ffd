import type { ChatState } from './chat-state.js';
import type { Chats } from './chats.js';

export type Attachments = Pick<ChatState, 'draftImages' | 'draftFiles'>;
export type Draft = Attachments & Pick<ChatState, 'draft' | 'connectionIds'>;

/** A text that outlives the window. Without a conversation, it belongs to the one that the agent is in. */
export type KeptDraft = readonly [agentId: string, text: string, sessionId?: string];

export const attachmentsOf = ({ draftImages, draftFiles }: Attachments): Attachments => ({ draftImages, draftFiles });

export const draftOf = ({ draft, connectionIds, ...rest }: Draft): Draft => ({
  ...attachmentsOf(rest),
  draft,
  connectionIds,
});

/** Nothing that was typed is lost: what could not be sent comes back, before what has been typed since. */
export async function giveBack(chats: Chats, agentId: string, text: string, taken?: Attachments): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve)); // a composer may empty itself only after it has called
  const { draft, draftVersion, ...rest } = chats.get(agentId);
  const returned = [text, draft].filter((part) => part.trim()).join('\n\n');
  chats.set(agentId, {
    ...(draft.trim() !== text.trim() && { draft: returned, draftVersion: draftVersion + 1 }),
    ...(taken && !rest.draftImages.length && { draftImages: taken.draftImages }),
    ...(taken && !rest.draftFiles.length && { draftFiles: taken.draftFiles }),
  });
}
