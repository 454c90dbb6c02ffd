import { recall, remember } from '../shared/remember.js';
import { KeptAttachments } from './kept-attachments.js';
import type { ChatStore } from './store/chat-store.js';
import { type Attachments, hasAttachments, type KeptDraft, type Sent } from './store/drafts.js';

type Line = readonly [agentId: string, text: string, sessionId?: string | null, hasAttachments?: boolean, sent?: Sent];

/** No longer than it must be: whoever goes back to an earlier version finds the words there, too. */
const lineOf = ({ agentId, sessionId, draft, sent }: KeptDraft): Line => {
  if (sent) return [agentId, draft.draft, sessionId ?? null, hasAttachments(draft), sent];
  if (hasAttachments(draft)) return [agentId, draft.draft, sessionId ?? null, true];
  return sessionId ? [agentId, draft.draft, sessionId] : [agentId, draft.draft];
};

/** What was being written when the window was closed is there again in the next page, with all that belongs to it. */
export function keepDrafts(chats: ChatStore, workspace: string | null): void {
  const key = `chat-drafts:${workspace ?? ''}`;
  const attachments = new KeptAttachments(key);
  /** Words wait for their files, or they could be sent without them. */
  const waiting = new Set<Line>();
  for (const line of recall<Line[]>(key) ?? []) {
    const [agentId, text, sessionId, isWaiting, sent] = line;
    const place = { agentId, ...(sessionId && { sessionId }) };
    const giveBack = (found?: Attachments) => {
      waiting.delete(line);
      const draft = { draft: text, draftImages: [], draftFiles: [], ...found };
      chats.returnDraft({ ...place, draft, ...(sent && { sent }) });
    };
    if (!isWaiting) giveBack();
    else {
      waiting.add(line);
      void attachments.read(place).then(giveBack);
    }
  }
  chats.watchDrafts(() => {
    const drafts = chats.keptDrafts();
    remember(key, [...waiting, ...drafts.map(lineOf)]);
    attachments.keep(drafts);
  });
}
