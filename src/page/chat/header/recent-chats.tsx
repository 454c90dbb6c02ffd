import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { phrase, t } from '../../shared/language/translate.js';
import { RecentItemPicker } from '../../shared/recent-item-picker.js';
import type { RecentItem } from '../../shared/recent-list.js';
import { isRunning, useChat, useConversation } from '../conversation.js';

/** Leads back to earlier conversations with the agent, deleted ones included. */
export function RecentChats() {
  const { store, target } = useConversation();
  const { transport } = store;
  const sessionId = useChat((chat) => chat.sessionId);
  const isWorking = useChat(isRunning);
  const [isTrash, setTrash] = useState(false);
  return (
    <RecentItemPicker
      label={t('Recent chats')}
      value={sessionId}
      disabled={isWorking}
      load={async (query, offset) => {
        const page = await transport.listConversations(target, query, offset, isTrash);
        return { ...page, items: page.items.map(shownItem) };
      }}
      loadKey={isTrash}
      onSelect={async ({ id }) => {
        if (isTrash) await transport.restoreTrashedConversation(target, id);
        await store.selectConversation(target, id);
        setTrash(false);
      }}
      footer={
        <Button onClick={() => setTrash(!isTrash)}>{isTrash ? t('Back to recent chats') : t('Deleted chats')}</Button>
      }
    />
  );
}

/** The host names a conversation after what was said first, which is its latest message too when there is no other. */
const shownItem = ({ title, preview = '', ...item }: RecentItem): RecentItem => ({
  ...item,
  title: title === untitled ? t(untitled) : title,
  preview: preview.startsWith(title) ? '' : preview,
});

const untitled = phrase('New chat');
