import { use, useEffect, useRef, useState } from 'react';
import { agentName } from '../shared/avatar/agent-texts.js';
import { useBrandName } from '../shared/brand.js';
import { ask } from '../shared/chat-target.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { useStore } from '../shared/store.js';
import { ActiveTab } from '../shared/use-active.js';
import { currentHandoffs, panelLabel } from './activity/panel-label.js';
import { AgentPictures } from './agent-pictures.js';
import { Dock } from './composer/dock.js';
import { type AgentChatProps, ConversationContext, useChat, useConversation } from './conversation.js';
import { ChatHeader } from './header/chat-header.js';
import { Notices } from './notices.js';
import { EndKeeper } from './thread/end-keeper.js';
import { Thread } from './thread/thread.js';

/** The conversation with one agent. Each has a screen of its own, so that nothing of another one is left in it. */
export const AgentChat = (props: AgentChatProps) => <Chat key={props.target.id} {...props} />;

function Chat(props: AgentChatProps) {
  const { target, store } = props;
  useUiLocale();
  const brand = useBrandName();
  const [view] = useState(() => new EndKeeper());
  const input = useRef<HTMLTextAreaElement>(null);
  const [settingsError, setSettingsError] = useState('');
  const isShown = use(ActiveTab);
  const draftVersion = useStore(store.chat(target.id), (chat) => chat.draftVersion);
  // Whoever comes here wants to write, unless they are busy with something else, or go through the tabs by keyboard. So
  // does who finds a text there that a dialog has begun.
  useEffect(() => {
    const begin = () => {
      const { activeElement } = document;
      // A dialog that has led here leaves the focus to the panel.
      const isFree = activeElement?.matches('body, [role=tabpanel], [role=tab]:not(:focus-visible)');
      if (isFree && !document.querySelector('[role=dialog]')) input.current?.focus(); // a failure may explain itself
    };
    const timer = isShown ? setTimeout(begin) : undefined; // a click gives the tab the focus after it has opened it
    return () => clearTimeout(timer);
  }, [isShown, draftVersion]);
  const { ready, reason } = store.transport.readiness(target);
  const conversation = {
    ...props,
    chat: store.chat(target.id),
    name: target.id === ask.id ? `Ask ${brand}` : agentName(target),
    readiness: { ready, reason },
    view,
    input,
  };

  return (
    <ConversationContext value={conversation}>
      <section aria-label={t('Chat with {v0}', { v0: conversation.name })} className="flex min-h-0 flex-1 flex-col">
        <ChatHeader onError={setSettingsError} />
        <Notices settingsError={settingsError} />
        <AgentPictures agentId={target.id}>
          <Thread />
        </AgentPictures>
        <Announcer />
        <Dock />
      </section>
    </ConversationContext>
  );
}

/** Says that a reply has begun or ended, and never the words of it. */
function Announcer() {
  const { target } = useConversation();
  const label = useChat((state) => panelLabel(state, currentHandoffs(state, target.id)));
  return (
    <p role="status" className="sr-only">
      {label && t(label)}
    </p>
  );
}
