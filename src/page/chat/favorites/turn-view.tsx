import { agentName } from '../../shared/avatar/agent-texts.js';
import { CopyTextButton } from '../../shared/copy-text-button.js';
import { withoutContext } from '../../shared/creation-messages.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { OutputCards, PreviewCards } from '../results.js';
import type { LatestTurn } from './latest-turn.js';

interface Props {
  agentId: string;
  turn: LatestTurn;
  /** Gets questions about a result of the agent. Those about a specialist's stay below it. */
  onFollowup: (prompt: string) => void;
}

/** What was asked last, and the answers with their results. */
export function TurnView({ agentId, turn: { request, replies, handoff }, onFollowup }: Props) {
  const api = useScreenNavigation()?.api;
  if (!api) return null;
  const shared = { api, copyable: true };
  const result = handoff?.result;
  return (
    <div className="relative grid min-h-0 grid-cols-1 gap-3 overflow-y-auto empty:hidden">
      {request && <p className="wrap-anywhere whitespace-pre-wrap text-ink-3">{withoutContext(request.text)}</p>}
      {replies.map(({ id, text, executionId, executionStatus, outputs, previews }) => {
        const own = { ...shared, executionStatus, onFollowup };
        return (
          <div key={id} className="grid grid-cols-1 gap-2 empty:hidden">
            {text && <Answer text={text} />}
            <OutputCards outputs={outputs} {...own} />
            <PreviewCards previews={previews} agentId={agentId} executionId={executionId} {...own} />
          </div>
        );
      })}
      {handoff && (
        <div className="grid grid-cols-1 gap-2">
          <b className="font-semibold">{agentName(handoff.destination)}</b>
          {result?.text && <Answer text={result.text} />}
          <OutputCards outputs={result?.outputs} {...shared} />
          <PreviewCards
            previews={result?.previews}
            agentId={handoff.destination.id}
            executionId={result?.executionId}
            {...shared}
          />
        </div>
      )}
    </div>
  );
}

const Answer = ({ text }: { text: string }) => (
  <div className="flex items-start gap-1">
    <p className="min-w-0 flex-1 wrap-anywhere whitespace-pre-wrap">{text}</p>
    <CopyTextButton text={text} label={t('Copy message')} />
  </div>
);
