import { Activity, CircleStop, Sparkle, TriangleAlert } from 'lucide-react';
import { memo } from 'react';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { Badge } from '../../shared/kit/badge.js';
import { t } from '../../shared/language/translate.js';
import { Markdown } from '../../shared/markdown/markdown.js';
import { activityLabel, currentStep } from '../activity/describe-activity.js';
import { isRunning, useChat, useConversation } from '../conversation.js';
import { HandoffCard } from '../handoff/handoff-card.js';
import { Results } from '../results.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { ActionButton } from './action-button.js';
import { Failure } from './failure.js';
import type { GroupedMessage } from './group-conversation.js';
import { Process } from './process.js';
import { TextActions } from './text-actions.js';
import { Thinking } from './thinking.js';

interface Props {
  message: GroupedMessage;
  /** The reply is being written. */
  isLive: boolean;
  /** The agent has passed the request on. */
  handoff: HandoffRecord | undefined;
}

export const Reply = memo(({ message, isLive, handoff }: Props) => {
  const { target, name, store } = useConversation();
  const { text, steps, executionStatus, kind, truncated, thinking, thinkingTruncated, resultOwner, executionId } =
    message;
  return (
    <article data-message tabIndex={-1} aria-busy={isLive} className="grid grid-cols-[28px_minmax(0,1fr)] gap-x-3">
      <AgentAvatar target={target} running={isLive} />
      <div>
        <div className="flex flex-wrap items-center gap-x-1.5 py-0.5">
          <span className="leading-6 font-semibold">{name}</span>
          {executionStatus === 'cancelled' && <Badge icon={CircleStop}>{t('Stopped')}</Badge>}
          {executionStatus === 'failed' && (
            <Badge tone="bad" icon={TriangleAlert}>
              {t('Failed')}
            </Badge>
          )}
          {steps && <Process steps={steps} />}
          <Thinking text={thinking} truncated={thinkingTruncated} />
        </div>
        {kind === 'partial' && text && <p className="text-xs text-ink-3">{t('Partial response')}</p>}
        {truncated && <p className="text-xs text-ink-3">{t('Content incomplete')}</p>}
        <div className="grid grid-cols-1 gap-3">
          {text ? <Markdown text={text} isGrowing={isLive} /> : isLive && <CurrentStep />}
          <Results
            {...message}
            agentId={target.id}
            status={executionStatus}
            onFollowup={(prompt) => store.prefillSuggestion(target.id, prompt)}
          />
          {executionStatus === 'failed' && resultOwner !== false && <Failure executionId={executionId} />}
        </div>
        {!isLive && <Actions message={message} />}
        {handoff && resultOwner !== false && <HandoffCard handoff={handoff} />}
      </div>
    </article>
  );
});

/** What the agent does as long as it has nothing to say. */
function CurrentStep() {
  const label = useChat((state) => currentStep(state).label);
  return <p className="text-md text-ink-3">{activityLabel(label)}</p>;
}

function Actions({ message }: { message: GroupedMessage }) {
  const { onAnalyse, onImprove } = useConversation();
  const { text, executionId, executionStatus, resultOwner, outputs, previews } = message;
  const isOver = resultOwner !== false && executionId !== undefined && executionStatus !== 'running';
  const hasResult = Boolean(text.trim() || outputs?.length || previews?.length);
  if (!text.trim() && !(isOver && onAnalyse)) return null;
  return (
    // It keeps its height while the agent works, so that nothing above moves.
    <div className="mt-1 -mb-2 -ml-1.5 flex h-6 gap-0.5">
      <TextActions text={text} />
      {isOver && onAnalyse && (
        <ActionButton icon={Activity} label={t('Analyse execution')} onClick={() => onAnalyse(executionId)} />
      )}
      {isOver && hasResult && onImprove && <Improve onClick={() => onImprove(executionId)} />}
    </div>
  );
}

function Improve({ onClick }: { onClick: () => void }) {
  const isWorking = useChat(isRunning);
  return <ActionButton icon={Sparkle} label={t('Improve this result')} disabled={isWorking} onClick={onClick} />;
}
