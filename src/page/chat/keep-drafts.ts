import type { Bridge } from '../shared/bridge.js';
import type { ChatStore } from './store/chat-store.js';

/**
 * The page ends when its window is closed, which to the user only hides it. What was being written is kept in the
 * browser's storage, and is there again in the next page.
 */
export async function keepDrafts(api: Bridge, chats: ChatStore): Promise<void> {
  const settings = await api.invoke('settings.get', {}).catch(() => undefined);
  if (!settings?.ok) return; // whose drafts they are is not known
  const key = `chat-drafts:${settings.data.workspaceDirectory || ''}`;
  const drafts = readDrafts(key);
  for (const [agentId, draft] of drafts) chats.prefillSuggestion(agentId, draft);
  chats.watchDrafts((agentId, draft) => {
    if (draft) drafts.set(agentId, draft);
    else drafts.delete(agentId);
    try {
      localStorage.setItem(key, JSON.stringify([...drafts]));
    } catch {
      // a closed or full storage: drafts last as long as the window
    }
  });
}

function readDrafts(key: string): Map<string, string> {
  try {
    return new Map(JSON.parse(localStorage.getItem(key) ?? '[]'));
  } catch {
    return new Map(); // closed, or nothing that this page has written
  }
}
