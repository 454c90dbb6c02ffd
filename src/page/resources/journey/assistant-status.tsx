import { Square } from 'lucide-react';
import { useState } from 'react';
import type { ChatView } from '../../shared/chat-store.js';
import { Button } from '../../shared/kit/button.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { t } from '../../shared/language/translate.js';
import type { ConnectionAssistant } from '../../shared/screen-navigation.js';

interface WorkingProps {
  assistant: ConnectionAssistant;
  chat: ChatView;
  /** The assistant works on this setup, and not on something else. */
  isOwn: boolean;
}

export const Working = ({ assistant: { store, target }, chat, isOwn }: WorkingProps) => (
  <div className="flex flex-wrap items-center gap-3">
    <p role="status" className="flex items-center gap-2 text-ink-2">
      <Spinner />
      {isOwn
        ? chat.progress || t('Working on this setup…')
        : t('The assistant is working on another task. You can continue here when it finishes.')}
    </p>
    {isOwn && (
      <Button look="line" icon={Square} busy={chat.status === 'stopping'} onClick={() => store.stop(target.id)}>
        {t('Stop current work')}
      </Button>
    )}
  </div>
);

interface FailedProps {
  assistant: ConnectionAssistant;
  chat: ChatView;
  /** What the user wanted last. */
  text: string;
  send: (text: string) => Promise<void>;
  busy: boolean;
}

/** Why the last turn has failed. Where another conversation helps, the same message begins it. */
export function Failed({ assistant: { store, target }, chat, text, send, busy }: FailedProps) {
  const [isRestarting, setRestarting] = useState(false);
  const restart = async () => {
    setRestarting(true);
    try {
      if (await store.newSession(target, true)) await send(text);
    } catch {
      // the setup around it says why
    } finally {
      setRestarting(false);
    }
  };
  return (
    // What has failed was begun further up.
    <div ref={intoView} className="grid scroll-m-4 gap-2">
      <Notice tone="bad">{chat.error}</Notice>
      {chat.error?.includes('Start a new chat') && (
        <Notice
          tone="info"
          actions={
            <Button look="line" busy={busy || isRestarting} onClick={restart}>
              {t('Continue with updated access')}
            </Button>
          }
        >
          {t(
            'Access settings changed. Continue in a new conversation for this setup; the previous chat and your unsent drafts are retained.',
          )}
        </Notice>
      )}
    </div>
  );
}
