/*
 * Lists the messages added to a running turn, each with its mode and what became of it, as in
 * "Queue message · Waiting to be read". One that was rejected or cancelled can be put back into
 * the composer through the store.
 */
import { Button } from '../../shared/kit/button.js';
import { phrase, t } from '../../shared/language/translate.js';
import { useChat, useConversation } from '../conversation.js';
import type { LiveMessage } from '../store/chat-state.js';
import { modes } from './live-buttons.js';

/**
 * Typed by the status of the receipt, so a new status without a text here does not compile.
 */
const receipts: Readonly<Record<LiveMessage['receipt']['status'], string>> = {
  pending: phrase('Sending…'),
  queued: phrase('Waiting to be read'),
  delivered: phrase('Sent to agent'),
  rejected: phrase('Not sent'),
  cancelled: phrase('Not sent — execution ended'),
};

/** What became of the messages that the user has added to the turn. */
export function LiveMessages() {
  const { store, target } = useConversation();
  const messages = useChat(({ liveMessages }) => liveMessages);
  // A chat without such a list and one with an empty list both draw nothing, not even the labelled
  // frame.
  if (!messages?.length) return null;
  return (
    <ul aria-label={t('Messages sent while running')} className="mt-2 grid max-h-24 overflow-y-auto px-4.25 text-xs">
      {messages.map(({ input, receipt }) => (
        <li key={input.messageId} className="flex min-h-6 items-center gap-2">
          <span role="status" className="shrink-0 text-ink-3">
            {t(modes[input.mode].label)} · {t(receipts[receipt.status])}
          </span>
          <span className="min-w-0 truncate text-ink-2">{input.text}</span>
          {(receipt.status === 'rejected' || receipt.status === 'cancelled') && (
            <Button size="xs" className="ml-auto" onClick={() => store.prefillSuggestion(target.id, input.text)}>
              {t('Restore draft')}
            </Button>
          )}
        </li>
      ))}
    </ul>
  );
}
