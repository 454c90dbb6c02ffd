import type { ChatStore } from './store/chat-store.js';
import type { KeptDraft } from './store/drafts.js';

/**
 * The page ends when its window is closed, which to the user only hides it. What was being written is kept in the
 * browser's storage, and is there again in the next page.
 */
export function keepDrafts(chats: ChatStore, workspace: string | null): void {
  const key = `chat-drafts:${workspace ?? ''}`;
  for (const draft of readDrafts(key)) chats.returnDraft(draft);
  chats.watchDrafts(() => {
    try {
      localStorage.setItem(key, JSON.stringify(chats.keptDrafts()));
    } catch {
      // a closed or full storage: drafts last as long as the window
    }
  });
}

function readDrafts(key: string): KeptDraft[] {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '[]');
  } catch {
    return []; // closed, or nothing that this page has written
  }
}
