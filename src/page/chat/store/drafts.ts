import { type ChatState, initialState } from './chat-state.js';
import type { Chats } from './chats.js';

export type Attachments = Pick<ChatState, 'draftImages' | 'draftFiles'>;
export type Draft = Attachments & Pick<ChatState, 'draft' | 'connectionIds'>;

/** A draft that outlives the window. Without a conversation, it belongs to the one that the agent is in. */
export interface KeptDraft {
  readonly agentId: string;
  readonly sessionId?: string;
  readonly draft: Draft;
  /** What of the draft was on its way to the host, which may have it by now. */
  readonly sent?: Sent;
}

export interface Sent {
  readonly text: string;
  /** The message of the user before this one. */
  readonly after: string | undefined;
}

export const attachmentsOf = ({ draftImages, draftFiles }: Attachments): Attachments => ({ draftImages, draftFiles });
export const hasAttachments = ({ draftImages, draftFiles }: Attachments): boolean =>
  draftImages.length + draftFiles.length > 0;

/** A text with what was attached to it. */
export const draftWith = (draft: string, attached: Attachments = initialState): Draft => ({
  ...attachmentsOf(attached),
  draft,
});

export const draftOf = ({ draft, connectionIds, ...rest }: Draft): Draft => ({
  ...attachmentsOf(rest),
  draft,
  connectionIds,
});

/** Into the draft, before what has been typed since. */
export function putBack(chats: Chats, agentId: string, earlier: Draft): void {
  const { draftVersion, ...later } = chats.get(agentId);
  const { draft, ...attachments } = draftOf(withBefore(later, earlier));
  const isOther = later.draft.trim() !== earlier.draft.trim();
  chats.set(agentId, { ...attachments, ...(isOther && { draft, draftVersion: draftVersion + 1 }) });
}

/** Two drafts as one. Of the attachments, the later ones count. */
export const withBefore = (later: Draft, earlier: Draft): Draft => ({
  ...later,
  draft: [earlier.draft, later.draft].filter((part) => part.trim()).join('\n\n'),
  draftImages: later.draftImages.length ? later.draftImages : earlier.draftImages,
  draftFiles: later.draftFiles.length ? later.draftFiles : earlier.draftFiles,
});
