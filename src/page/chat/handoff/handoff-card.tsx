import { ArrowRight, Check, CircleAlert, Square } from 'lucide-react';
import type { MouseEvent } from 'react';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { t } from '../../shared/language/translate.js';
import { AgentPictures } from '../agent-pictures.js';
import { useConversation } from '../conversation.js';
import { Results } from '../results.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { HandoffReply } from './handoff-reply.js';
import { handoffStatus, statusLine } from './handoff-status.js';

/** A click there is meant for what it hits, or selects a text. */
const isMeantForContent = ({ target }: MouseEvent): boolean =>
  (target as Element).closest('button, a, summary, details, [data-expanded]') !== null || !getSelection()?.isCollapsed;

/** Follows a request that the agent has passed on to another one. */
export function HandoffCard({ handoff }: { handoff: HandoffRecord }) {
  const { store, onOpenConversation } = useConversation();
  const { id, source, destination, summary, status, result, error = result?.error } = handoff;
  const canOpen = status === 'accepted' || result !== undefined;
  const isActive = result?.status === 'running' || result?.status === 'stopping';
  const open = () => onOpenConversation(destination.id);
  const followUp = (prompt: string) => {
    store.prefillSuggestion(destination.id, prompt);
    open();
  };
  const names = (
    <>
      <AgentAvatar target={source} size="xs" />
      <span className="truncate">{agentName(source)}</span>
      <ArrowRight aria-hidden className="size-3.5 shrink-0 text-ink-3" strokeWidth={1.75} />
      <AgentAvatar target={destination} size="xs" />
      <b className="truncate font-semibold">{agentName(destination)}</b>
    </>
  );

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the buttons in it do the same
    <section
      aria-label={t('Agent handoff')}
      onClick={(event) => canOpen && !isMeantForContent(event) && open()}
      className={classes(
        'mt-4 grid gap-2 rounded-lg border border-line bg-raised p-3 shadow-raised',
        canOpen && 'cursor-pointer hover:border-line-mid',
      )}
    >
      {canOpen ? (
        <button
          type="button"
          aria-label={t('Open {v0} conversation', { v0: agentName(destination) })}
          onClick={open}
          className="flex min-h-6 min-w-0 items-center gap-1.5 justify-self-start rounded-md"
        >
          {names}
          <ArrowRight aria-hidden className="size-4 shrink-0 text-ink-2" strokeWidth={1.75} />
        </button>
      ) : (
        <div className="flex min-h-6 min-w-0 items-center gap-1.5">{names}</div>
      )}
      <p role="status" className="flex items-center gap-1.5 font-medium">
        <StatusIcon handoff={handoff} />
        {statusLine(handoff)}
      </p>
      <p className="line-clamp-2 text-ink-2">{summary}</p>
      {result && (
        <AgentPictures agentId={destination.id} isElsewhere>
          {result.text && <HandoffReply text={result.text} />}
          <Results {...result} agentId={destination.id} status={result.status} onFollowup={followUp} onOpen={open} />
        </AgentPictures>
      )}
      {error && <p className="wrap-anywhere text-bad-ink">{error}</p>}
      {canOpen && (
        <div className="flex gap-2">
          {isActive && (
            <Button look="line" icon={Square} busy={result.status === 'stopping'} onClick={() => store.stopHandoff(id)}>
              {t('Stop task')}
            </Button>
          )}
          <Button icon={ArrowRight} onClick={open} className="first:-ml-2">
            {t('View conversation / reply')}
          </Button>
        </div>
      )}
    </section>
  );
}

function StatusIcon({ handoff }: { handoff: HandoffRecord }) {
  const status = handoffStatus(handoff);
  if (status === 'running' || status === 'stopping') return <Spinner />;
  const Icon = { failed: CircleAlert, cancelled: Square, succeeded: Check }[status];
  return <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />;
}
