/*
 * Draws the bar for one favourite agent and, while open, the panel with its latest turn and the
 * quick message. The chat state and the directory row are condensed into one turn, which the
 * status in the bar, the turn view and the field below all share. Whether the panel is open and
 * what is typed belong to the parent, so both outlast a change of agent. Choosing a follow-up
 * replaces the draft and sends nothing.
 */
import { ChevronDown, ChevronUp, Star } from 'lucide-react';
import { useEffect, useId, useRef } from 'react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { Select } from '../../shared/kit/select.js';
import { Tooltip } from '../../shared/kit/tooltip.js';
import { t } from '../../shared/language/translate.js';
import type { Parts } from '../../shared/parts.js';
import { useStore } from '../../shared/store.js';
import { AgentPictures } from '../agent-pictures.js';
import { useChats } from '../use-chats.js';
import { latestTurn } from './latest-turn.js';
import { QuickMessage } from './quick-message.js';
import { TurnView } from './turn-view.js';
import { useTabJump } from './use-tab-jump.js';

/**
 * The parent draws this only once an agent is selected, so the selection arrives as a plain agent
 * and loading has no meaning here.
 */
type Props = Omit<Parts['FavoritesShortcut'], 'selected' | 'loading'> & {
  agent: AgentDirectoryRow;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  draft: string;
  /**
   * Takes a function instead of a text, so that a late answer from the host works on the draft as
   * it is by then, not as it was drawn.
   */
  changeDraft: (change: (draft: string) => string) => void;
};

/** What the agent does on one line, and above it its latest turn with a field for the next message. */
export function AgentShortcut(props: Props) {
  const { agents, agent, onSelect, directoryError, isOpen, setOpen, draft, changeDraft } = props;
  const store = useChats();
  // The whole state is selected because the turn depends on messages, handoffs, statuses and
  // errors together.
  const chat = useStore(store.chat(agent.id), (state) => state);
  const turn = latestTurn(chat, agent, directoryError);
  const panel = useId();
  const trigger = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // Needs both elements to move the focus between them; what it returns is called when the field
  // loses the focus.
  const { forget } = useTabJump({ field, trigger, isOpen, setOpen });
  const { historyStatus, status } = chat;
  // The history is read only for an open panel and only while nothing is known of it. The status
  // is listed though the body does not use it: when a run begins or ends and the history is still
  // unknown, it is asked for again.
  useEffect(() => {
    if (isOpen && historyStatus === 'unknown') void store.restoreConversation(agent);
  }, [store, isOpen, agent.id, historyStatus, status]);
  // The panel opens upwards from the bar, so the arrow points up to open it and down to close it.
  const Chevron = isOpen ? ChevronDown : ChevronUp;

  return (
    <>
      <div className="flex h-8 items-center px-2">
        <Tooltip text={t('Tab to quick message and back')}>
          <Button
            ref={trigger}
            icon={Star}
            aria-expanded={isOpen}
            aria-controls={panel}
            aria-keyshortcuts="Tab"
            onClick={() => setOpen(!isOpen)}
            className="min-w-0 shrink"
          >
            {t('Favorite Agents')}
            <AgentAvatar target={agent} size="xs" running={turn.isRunning} />
            <b className="truncate font-semibold text-ink">{agentName(agent)}</b>
            <span role="status" className="font-normal">
              {t(turn.status)}
            </span>
            <Chevron aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
          </Button>
        </Tooltip>
      </div>
      {isOpen && (
        <div id={panel} className="mx-auto flex max-h-[48dvh] w-full max-w-224 flex-col gap-3 px-4 pt-3 pb-1">
          <div className="flex items-center gap-2">
            <span className="text-xs font-medium text-ink-3">{t('Favorite Agent')}</span>
            <Select
              look="filter"
              label={t('Favorite Agent')}
              value={agent.id}
              choices={agents.map((each) => ({
                value: each.id,
                label: agentName(each),
                picture: <AgentAvatar target={each} size="xs" />,
              }))}
              onChange={onSelect}
            />
          </div>
          <AgentPictures agentId={agent.id}>
            <TurnView agentId={agent.id} turn={turn} onFollowup={(prompt) => changeDraft(() => prompt)} />
          </AgentPictures>
          <QuickMessage
            agent={agent}
            turn={turn}
            directoryError={directoryError}
            field={field}
            draft={draft}
            changeDraft={changeDraft}
            onLeave={forget}
            onSend={() => onSelect(agent.id)}
          />
        </div>
      )}
    </>
  );
}
