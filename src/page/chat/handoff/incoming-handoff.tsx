import { ArrowLeft } from 'lucide-react';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useConversation } from '../conversation.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { shortStatus, statusLine } from './handoff-status.js';

/** Where the request in this conversation came from, and the way back. */
export function IncomingHandoff({ handoff }: { handoff: HandoffRecord }) {
  const { onOpenConversation } = useConversation();
  const { source, result, error = result?.error } = handoff;
  return (
    <section aria-label={t('Incoming handoff')} className="animate-arrive border-b border-line px-4 py-1.5">
      <div className="flex min-h-7 items-center gap-2">
        <AgentAvatar target={source} size="xs" />
        <p className="truncate text-ink-2" title={agentName(source)}>
          {t('From')} <b className="font-semibold text-ink">{agentName(source)}</b>
        </p>
        <span title={statusLine(handoff, true)}>
          <Badge>
            <span aria-hidden>{shortStatus(handoff)}</span>
            <span className="sr-only">{statusLine(handoff, true)}</span>
          </Badge>
        </span>
        <Button
          icon={ArrowLeft}
          aria-label={t('Return to original conversation')}
          title={t('Return to original conversation')}
          onClick={() => onOpenConversation(source.id)}
          className="ml-auto"
        >
          {t('Return')}
        </Button>
      </div>
      {error && <p className="wrap-anywhere text-bad-ink">{error}</p>}
    </section>
  );
}
