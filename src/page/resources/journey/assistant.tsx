import { type ReactNode, use, useEffect } from 'react';
import { type ChatView, isBusy } from '../../shared/chat-store.js';
import { creationMessages, isAsked, writtenText } from '../../shared/creation-messages.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { type ConnectionAssistant as Assistant, ConnectionAssistantContext } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useFact } from '../../shared/workspace.js';
import { Failed, Working } from './assistant-status.js';
import { EarlierMessages } from './earlier-messages.js';
import type { Creation } from './journey-facts.js';
import { ReplyForm } from './reply-form.js';
import { SetupMessage } from './setup-message.js';

interface Props {
  creation: Creation;
  /** Rejects when the message could not be sent. */
  send: (text: string) => Promise<void>;
  /** Nothing can be sent for now. */
  busy: boolean;
  /** What the setup is about. */
  initialContent?: ReactNode;
  /** What the user has to do next. */
  children?: ReactNode;
}

/** The part of the conversation with the primary assistant that is about one setup. */
export function ConnectionAssistant(props: Props) {
  const assistant = use(ConnectionAssistantContext);
  if (!assistant) {
    return <Notice tone="bad">{t('The setup assistant is unavailable. Reopen Connections to continue.')}</Notice>;
  }
  return <AssistantThread key={props.creation.id} {...props} assistant={assistant} />;
}

function AssistantThread({
  assistant,
  creation,
  send,
  busy,
  initialContent,
  children,
}: Props & { assistant: Assistant }) {
  const { store, target, configure } = assistant;
  const chat = useStore(store.chat(target.id), (state) => state);
  useSavedMessages(assistant, chat);
  useFact(({ provider }) => provider); // on which the readiness depends
  const { ready, reason } = store.transport.readiness(target);

  const messages = creationMessages(chat.messages, creation.id);
  const latest = messages.at(-1);
  const asked = chat.messages.findLast(({ role }) => role === 'user');
  const isOwn = isAsked(chat.messages, creation.id);
  const isRunning = isBusy(chat);
  const isUndecided = creation.connectorId === null;
  // The last attempt came to nothing, and the way on stands in the summary.
  const isUnanswered = !isRunning && (latest?.role === 'user' || (isOwn && chat.status !== 'idle'));
  const isAtBeginning = !latest || (isUnanswered && isUndecided);
  return (
    <section data-setup="assistant" aria-label={t('Connection setup assistant')} className="grid scroll-m-4 gap-4">
      {children}
      <section aria-label={t('Latest setup message')} className="empty:hidden">
        {latest && <SetupMessage message={latest} isGrowing={isRunning && isOwn} />}
      </section>
      <ReplyForm send={send} busy={busy || isRunning} isNext={isUndecided && !isAtBeginning} />
      {initialContent && (
        <Disclosure
          title={creation.flow === 'fixed' ? t('Documentation preparation') : t('Requirements & documentation')}
          open={isAtBeginning}
        >
          {initialContent}
        </Disclosure>
      )}
      {!ready && (
        <Notice
          tone="warn"
          actions={
            <Button look="line" onClick={configure}>
              {t('Set up model')}
            </Button>
          }
        >
          {reason}
        </Notice>
      )}
      {chat.historyError && (
        <Notice
          tone="bad"
          actions={<Button onClick={() => void store.restoreConversation(target, true)}>{t('Retry')}</Button>}
        >
          {chat.historyError}
        </Notice>
      )}
      {messages.length > 1 && (
        <section aria-label={t('Setup conversation')}>
          <Disclosure title={t('Earlier setup messages')}>
            <EarlierMessages messages={messages.slice(0, -1)} />
          </Disclosure>
        </section>
      )}
      {isRunning && <Working assistant={assistant} chat={chat} isOwn={isOwn} />}
      {isOwn && chat.error && (
        <Failed assistant={assistant} chat={chat} text={writtenText(asked?.text ?? '')} send={send} busy={busy} />
      )}
    </section>
  );
}

/** A load is refused while the assistant is at work, so each change is a reason to ask again. */
function useSavedMessages({ store, target }: Assistant, { historyStatus, status }: ChatView): void {
  const { id } = target;
  const isUnknown = historyStatus === 'unknown';
  useEffect(() => {
    if (isUnknown) void store.restoreConversation(target);
  }, [store, id, isUnknown, status]);
}
