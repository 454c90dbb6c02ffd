import { memo } from 'react';
import type { ChatViewMessage } from '../../shared/chat-store.js';
import { shownText } from '../../shared/creation-messages.js';
import { Boundary } from '../../shared/kit/boundary.js';
import { classes } from '../../shared/kit/classes.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { LinksLead } from '../../shared/markdown/external-link.js';
import { Markdown } from '../../shared/markdown/markdown.js';

interface Props {
  message: ChatViewMessage;
  isGrowing?: boolean;
}

export const SetupMessage = memo(({ message, isGrowing = false }: Props) => {
  useUiLocale();
  const isUser = message.role === 'user';
  const text = shownText(message);
  return (
    <article className={classes('grid gap-1', isUser && 'justify-items-end')}>
      <h4 className="text-xs font-medium text-ink-3">{isUser ? t('You') : t('Assistant')}</h4>
      <div className={classes('max-w-full min-w-0', isUser && 'max-w-140 rounded-lg bg-fill px-3 py-2')}>
        <Boundary instead={<p className="text-md wrap-anywhere whitespace-pre-wrap">{text}</p>}>
          <LinksLead value={false}>
            <Markdown text={text} isGrowing={isGrowing && !isUser} />
          </LinksLead>
        </Boundary>
      </div>
    </article>
  );
});
