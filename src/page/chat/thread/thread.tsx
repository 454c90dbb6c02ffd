import { memo, useEffect } from 'react';
import { Boundary } from '../../shared/kit/boundary.js';
import { classes } from '../../shared/kit/classes.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import { isRunning, useChat, useConversation } from '../conversation.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { EarlierMessages } from './earlier-messages.js';
import { Failure } from './failure.js';
import { type GroupedMessage, groupConversation } from './group-conversation.js';
import { messageStops } from './message-stops.js';
import { Reply } from './reply.js';
import { usePages } from './use-pages.js';
import { UserMessage } from './user-message.js';
import { Welcome } from './welcome.js';

/** The conversation itself, in the part of the screen that scrolls. */
export function Thread() {
  const { view } = useConversation();
  const isWorking = useChat(isRunning);
  const isEmpty = useChat(({ messages }) => !messages.length);
  const historyStatus = useChat((chat) => chat.historyStatus);
  const notice = useChat(({ historyResetNotice }) => historyResetNotice);
  const startedAt = useChat((chat) => chat.startedAt);
  const context = useChat(({ contextVersion }) => contextVersion);
  // Another turn or conversation takes the view along again.
  useEffect(() => view.readOn(), [view, startedAt, context]);

  return (
    <section
      ref={messageStops}
      tabIndex={-1} // a click beside the messages: the keys that scroll do so here
      aria-label={t('Conversation')}
      data-working={isWorking || undefined}
      className={classes(
        'group/thread relative min-h-0 flex-1 overflow-x-hidden overflow-y-auto px-6 pt-4 pb-6 [scrollbar-gutter:stable_both-edges] outline-0',
        isEmpty && 'flex flex-col',
      )}
    >
      {notice && (
        <p role="status" className="mx-auto mb-6 w-full max-w-180 rounded-lg border border-line px-3 py-2 text-ink-2">
          {t(notice)}
        </p>
      )}
      {!isEmpty && <Messages key={context} />}
      {isEmpty && historyStatus === 'loaded' && <Welcome />}
      {isEmpty && historyStatus === 'loading' && (
        <div className="mx-auto w-full max-w-180">
          <Skeleton label={t('Loading conversation…')} rows={8} />
        </div>
      )}
    </section>
  );
}

function Messages() {
  const { view } = useConversation();
  const isWorking = useChat(isRunning);
  const handoffs = useChat((chat) => chat.handoffs);
  const messages = groupConversation(useChat((chat) => chat.messages));
  const live = isWorking ? messages.at(-1) : undefined;
  const pages = usePages(messages, view);
  const isDrawn = pages[0]?.messages[0] === messages[0];
  const hasEarlier = useChat((chat) => chat.hasEarlier);
  return (
    <div ref={view.attach} className="mx-auto w-full max-w-180">
      <div className="grid grid-cols-1 gap-6">
        {hasEarlier && isDrawn && <EarlierMessages />}
        {pages.map(({ number, messages: own }) => (
          <MessagePage
            key={number}
            messages={own}
            live={live && own.includes(live) ? live : undefined}
            handoffs={handoffs}
          />
        ))}
      </div>
      <div className="mt-7 pl-10 empty:hidden">
        <Failure />
      </div>
    </div>
  );
}

interface PageProps {
  messages: readonly GroupedMessage[];
  /** The one that is being written. */
  live: GroupedMessage | undefined;
  handoffs: readonly HandoffRecord[];
}

/** The browser lays out only the pages near the view, and only a page with another message is drawn again. */
const MessagePage = memo(
  ({ messages, live, handoffs }: PageProps) => (
    <div className="grid grid-cols-1 gap-6 not-last:-mx-2 not-last:-mb-6 not-last:px-2 not-last:pb-6 not-last:[contain-intrinsic-height:auto_900px] not-last:[content-visibility:auto]">
      {messages.map((message) => (
        <Boundary key={message.id} instead={<PlainMessage text={message.text} />}>
          {message.role === 'user' ? (
            <UserMessage message={message} />
          ) : (
            <Reply
              message={message}
              isLive={message === live}
              handoff={handoffs.find(({ id }) => id === message.executionId)}
            />
          )}
        </Boundary>
      ))}
    </div>
  ),
  (before, after) =>
    before.live === after.live &&
    before.handoffs === after.handoffs &&
    before.messages.length === after.messages.length &&
    before.messages.every((message, index) => message === after.messages[index]),
);

/** A message that could not be drawn. All others are as they were. */
const PlainMessage = ({ text }: { text: string }) => (
  <article data-message tabIndex={-1} className="text-md wrap-anywhere whitespace-pre-wrap">
    {text}
  </article>
);
