/*
 * Stacks what concerns the next message around the composer: the suggested agent, the notice on
 * readiness and the account requests come before it, the messages added to a run and the errors
 * after it. All of it reads one conversation from the context, and the errors are selected from
 * its chat state, so they come and go with the store. The attachments wrap the composer and tell
 * it whether files are still being read.
 */
import { ArrowUpRight } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { ConnectRequests } from '../accounts/connect-requests.js';
import { ConnectionPicker } from '../accounts/connection-picker.js';
import { Attachments } from '../attachments/attachments.js';
import { useChat, useConversation } from '../conversation.js';
import { Composer } from './composer.js';
import { LiveMessages } from './live-messages.js';
import { Suggestion } from './suggestion.js';

/** Whoever mends an account comes back to this tab, and then it is looked at anyway. */
const ACCOUNTS_MS = 15_000;

/** Where the user writes, with everything that concerns the next message. */
export function Dock() {
  const { store, target, readiness } = useConversation();
  const messageError = useChat((chat) => chat.messageError);
  // Kept apart from the message error because it has its own way out: its button calls the store
  // again for this target, while a message error is only shown.
  const usageError = useChat((chat) => chat.guidanceUsageError);
  // A failed history takes away the connection picker alone; requests to connect an account stay
  // visible.
  const hasFailed = useChat(({ historyStatus }) => historyStatus === 'failed'); // and says so above
  return (
    // Hidden scroll bars keep it in line with the messages.
    <div className="shrink-0 overflow-y-hidden px-6 py-2 [scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto max-w-180">
        <Suggestion />
        {!readiness.ready && <NotReady />}
        <div className="mb-1 empty:hidden">
          <ConnectRequests agentId={target.id} />
          {!hasFailed && <ConnectionPicker agentId={target.id} closedMs={ACCOUNTS_MS} />}
        </div>
        <Attachments>{(isReading) => <Composer isReading={isReading} />}</Attachments>
        <LiveMessages />
        {messageError && (
          <p role="alert" className="mt-1 px-4.25 text-xs text-bad-ink">
            {t(messageError)}
          </p>
        )}
        {usageError && (
          <p role="alert" className="mt-1 px-4.25 text-xs text-bad-ink">
            {t(usageError)}{' '}
            <Button size="xs" onClick={() => void store.retryGuidanceUsage(target.id)}>
              {t('Retry')}
            </Button>
          </p>
        )}
        {!readiness.ready && (
          <p className="mt-1 px-4.25 text-xs text-ink-3">
            {t('Set up a model provider in Configuration to send this message.')}
          </p>
        )}
      </div>
    </div>
  );
}

/**
 * A missing and an empty reason both give the general sentence. The composer stays in place beside
 * this notice, which is why a draft can still be prepared.
 */
function NotReady() {
  const { readiness, onConfiguration } = useConversation();
  return (
    <div className="mb-2 flex min-h-7 items-center gap-2 pl-4.25 text-ink-2">
      <span aria-hidden className="size-1.5 shrink-0 rounded-full bg-warn-ink" />
      <p className="min-w-0 text-pretty wrap-anywhere">
        {t(readiness.reason || 'Chat is not connected yet.')} {t('You can prepare a draft.')}
      </p>
      <Button onClick={onConfiguration}>
        {t('Configuration')}
        <ArrowUpRight aria-hidden className="size-4" strokeWidth={1.75} />
      </Button>
    </div>
  );
}
