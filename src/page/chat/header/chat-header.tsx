import { ArrowLeft, ChevronRight } from 'lucide-react';
import { AgentAvatar, isSystemAgent } from '../../shared/avatar/agent-avatar.js';
import { Badge } from '../../shared/kit/badge.js';
import { classes } from '../../shared/kit/classes.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { phrase, t } from '../../shared/language/translate.js';
import { isRunning, useChat, useConversation, useIncomingHandoff } from '../conversation.js';
import { HeaderActions } from './header-actions.js';

const tierLabel = { high: phrase('High'), medium: phrase('Medium'), low: phrase('Low') } as const;

/** Whom the user talks to, and what can be done with the conversation. */
export function ChatHeader({ onError }: { onError: (error: string) => void }) {
  const { target, name, defaultTier, onBack } = useConversation();
  const isWorking = useChat(isRunning);
  const isPassedOn = useIncomingHandoff() !== undefined;
  const isSystem = isSystemAgent(target);
  return (
    <header
      className={classes(
        'flex h-15 shrink-0 items-center gap-3 border-b border-line pr-3 pl-4',
        isPassedOn && 'animate-arrive',
      )}
    >
      {onBack && <IconButton icon={ArrowLeft} label={t('Back to agents')} onClick={onBack} className="-mr-1 -ml-1" />}
      <AgentAvatar target={target} size="md" running={isWorking} />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          {onBack && (
            <button
              type="button"
              tabIndex={-1} // the keyboard has the arrow before it
              onClick={onBack}
              className="flex items-center gap-1 text-ink-3 hover:text-ink max-[720px]:sr-only"
            >
              {t('Agents')}
              <ChevronRight aria-hidden className="size-3.5" strokeWidth={1.75} />
            </button>
          )}
          <h1 className="truncate text-lg font-semibold">{name}</h1>
          {/* A badge that has no room goes to the next line, which nobody sees. The name comes first. */}
          <span className="flex h-5 min-w-0 flex-1 flex-wrap gap-2 overflow-hidden max-[900px]:sr-only">
            <Badge>{isSystem ? t('System') : t('Your agent')}</Badge>
            <Badge>
              {target.tier
                ? t('{v0} profile', { v0: t(tierLabel[target.tier]) })
                : t('Default ({v0}) profile', { v0: t(tierLabel[defaultTier]) })}
            </Badge>
          </span>
        </div>
        <p className="mt-0.5 truncate text-xs text-ink-3">{isSystem ? t(target.description) : target.description}</p>
      </div>
      <HeaderActions onError={onError} />
    </header>
  );
}
