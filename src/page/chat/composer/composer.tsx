import { ArrowUp, Square } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect } from 'react';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { isBusy } from '../../shared/chat-store.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { wholeUndo } from '../../shared/kit/whole-undo.js';
import { t } from '../../shared/language/translate.js';
import { isRunning, useChat, useConversation } from '../conversation.js';
import { PromptExamples } from '../guidance/prompt-examples.js';
import type { ChatState } from '../store/chat-state.js';
import { hasAttachments } from '../store/drafts.js';
import { insertExample } from './edit-draft.js';
import { LiveButtons } from './live-buttons.js';

/** Words wait until a conversation that failed to load is there: the user has to see what they follow. */
const hasWords = ({ draft, historyStatus }: ChatState): boolean => draft.trim() !== '' && historyStatus !== 'failed';

/** Enter as a command: not for a new line, and not for an input method, which older browsers tell by the code 229. */
const isSendKey = ({ key, shiftKey, keyCode, nativeEvent }: KeyboardEvent): boolean =>
  key === 'Enter' && !shiftKey && !nativeEvent.isComposing && keyCode !== 229;

/** Shows the draft of the chat, where it is kept with every change. */
export function Composer({ isReading }: { isReading: boolean }) {
  const conversation = useConversation();
  const { store, target, name, chat, readiness, view, input } = conversation;
  const draft = useChat((state) => state.draft);
  const isWorking = useChat(isRunning);
  const isOccupied = useChat(isBusy);
  const isStopping = useChat(({ status }) => status === 'stopping');
  const isComplete = useChat((state) => hasAttachments(state) || hasWords(state));
  const canSend = readiness.ready && !isOccupied && !isReading && isComplete;
  useEffect(() => {
    wholeUndo(input.current);
    // Whoever comes back to a draft goes on with it. The browser would begin before its first word.
    input.current?.setSelectionRange(draft.length, draft.length);
  }, [input]);

  const send = () => {
    const { draft: text } = chat.state;
    if (!canSend) return;
    store.syncComposerDraft(target.id, ''); // whatever is typed from now on is another message
    void store.send(target, text);
    view.toEnd();
  };
  const pressing = (act: () => void) => ({
    onMouseDown: (event: MouseEvent) => event.preventDefault(), // the focus stays in the field, also after a double click
    onClick: () => {
      act();
      input.current?.focus();
    },
  });
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { scrollHeight, clientHeight } = event.currentTarget;
    const pages = { PageUp: -1, PageDown: 1 }[event.key];
    if (pages && scrollHeight <= clientHeight) {
      event.preventDefault();
      return view.turnPages(pages);
    }
    if (!isSendKey(event)) return;
    event.preventDefault();
    send();
  };

  return (
    <form
      onSubmit={(event) => event.preventDefault()}
      className="rounded-xl border border-line-mid bg-raised shadow-raised has-[textarea:focus]:border-focus has-[textarea:focus]:ring-1 has-[textarea:focus]:ring-focus"
    >
      <textarea
        ref={input}
        aria-label={t('Message {v0}', { v0: name })}
        placeholder={
          target.kind === 'create' ? t('Describe the agent you have in mind…') : t('Message {v0}…', { v0: name })
        }
        rows={1}
        value={draft}
        readOnly={isReading}
        onChange={(event) => store.setDraft(target.id, event.target.value)}
        onKeyDown={onKeyDown}
        className="block field-sizing-content max-h-49 w-full resize-none px-4 pt-3 pb-2 text-md outline-0"
      />
      <div className="flex items-center gap-1 px-2 pb-2">
        <PromptExamples
          disabled={isOccupied || isReading}
          onSelect={(example) => insertExample(conversation, example)}
        />
        <span className="flex min-w-0 items-center gap-1.5 px-2 text-ink-3">
          {t('To')}
          <AgentAvatar target={target} size="xs" />
          <b className="truncate font-semibold text-ink-2">{name}</b>
        </span>
        <span className="ml-auto" />
        {isWorking && <LiveButtons />}
        {isWorking ? (
          <IconButton
            icon={Square}
            label={t('Stop response')}
            look="solid"
            busy={isStopping}
            {...pressing(() => store.stop(target.id))}
            className="ml-1 [&>svg]:size-3 [&>svg]:fill-current"
          />
        ) : (
          <IconButton
            icon={ArrowUp}
            label={t('Send message')}
            look="solid"
            disabled={!canSend}
            {...pressing(send)}
            className="ml-1"
          />
        )}
      </div>
    </form>
  );
}
