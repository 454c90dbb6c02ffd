import { Check, Copy, Pencil } from 'lucide-react';
import { t } from '../../shared/language/translate.js';
import { useCopy } from '../../shared/use-copy.js';
import { editInComposer } from '../composer/edit-draft.js';
import { useConversation } from '../conversation.js';
import { ActionButton } from './action-button.js';

/** What can be done with the words of a message, as long as nobody is at work. */
export function TextActions({ text }: { text: string }) {
  const conversation = useConversation();
  const [feedback, copy] = useCopy();
  if (!text.trim()) return null;
  return (
    <div className="flex items-center gap-0.5 group-data-working/thread:hidden">
      <ActionButton
        icon={feedback === 'copied' ? Check : Copy}
        label={t('Copy message')}
        onClick={() => void copy(text)}
      />
      <ActionButton icon={Pencil} label={t('Edit in composer')} onClick={() => editInComposer(conversation, text)} />
      <span role="status" className={feedback === 'failed' ? 'px-1 text-xs text-bad-ink' : 'sr-only'}>
        {feedback === 'copied' && t('Message copied')}
        {feedback === 'failed' && t('Copy failed')}
      </span>
    </div>
  );
}
