/*
 * Sends a message or the saved task to an agent from a single line. Both go through one function,
 * which refuses while the turn is busy, the provider is not ready or the directory has failed. A
 * typed text leaves the field when its run starts and returns if the host does not take it. The
 * draft itself lives with the parent and is changed through functions, because the user may type
 * during the wait.
 */
import { Play, SendHorizontal } from 'lucide-react';
import type { RefObject, SubmitEvent } from 'react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { Button } from '../../shared/kit/button.js';
import { TextField } from '../../shared/kit/field.js';
import { t } from '../../shared/language/translate.js';
import { useFact } from '../../shared/workspace.js';
import { useChats } from '../use-chats.js';
import type { LatestTurn } from './latest-turn.js';

interface Props {
  agent: AgentDirectoryRow;
  turn: LatestTurn;
  directoryError: string;
  field: RefObject<HTMLInputElement | null>;
  draft: string;
  changeDraft: (change: (draft: string) => string) => void;
  onLeave: () => void;
  /** The user is at work with the agent. */
  onSend: () => void;
}

/** Sends a message without a look at the conversation, whose own draft stays as it is. */
export function QuickMessage(props: Props) {
  const { agent, turn, directoryError, field, draft, changeDraft, onLeave, onSend } = props;
  const store = useChats();
  useFact(({ provider }) => provider); // decides whether a message can be sent
  const { ready, reason } = store.transport.readiness(agent);
  const isClosed = turn.isBusy || !ready || directoryError !== '';
  const send = async (text: string, intent: 'conversation' | 'activation') => {
    if (isClosed || !text.trim()) return;
    onSend();
    // What has been typed since is another message.
    const onStarted = () => changeDraft((last) => (last === text ? '' : last));
    const options = { preserveDraft: true, includeDraftImages: false };
    // The saved task did not come from the field, so it neither clears the draft nor is put back
    // into it.
    if (intent === 'activation') return store.send(agent, text, intent, undefined, options);
    await store.send(agent, text, intent, undefined, { ...options, onStarted });
    const asked = store.get(agent.id).messages.findLast(({ role }) => role === 'user');
    // A request that never got an execution has not been started. The text is compared trimmed, so
    // "Hello " is found again as "Hello".
    const isUnheard = asked?.text === text.trim() && asked.executionId === undefined;
    // Put back only into an empty field; whatever was typed during the wait stays.
    if (isUnheard) changeDraft((last) => last || text); // the host has refused it
  };
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    void send(draft, 'conversation');
  };
  // A task of nothing but spaces counts as none, which closes the button and changes its title.
  const hasTask = agent.defaultTask.trim() !== '';
  return (
    <>
      {turn.error && (
        <p role="alert" className="text-pretty wrap-anywhere text-bad-ink">
          {t(turn.error)}
        </p>
      )}
      {!ready && reason && <p className="text-pretty text-ink-2">{t(reason)}</p>}
      <form onSubmit={submit} className="flex items-center gap-1">
        <TextField
          ref={field}
          aria-label={t('Quick message')}
          placeholder={t('Quick message')}
          value={draft}
          onChange={({ target }) => changeDraft(() => target.value)}
          onBlur={onLeave}
        />
        <Button type="submit" icon={SendHorizontal} disabled={isClosed || !draft.trim()}>
          {t('Send')}
        </Button>
        <Button
          icon={Play}
          title={hasTask ? t('Run saved task') : t('Talk to set a saved task first')}
          disabled={isClosed || agent.status !== 'Ready' || !hasTask}
          onClick={() => void send(agent.defaultTask, 'activation')}
        >
          {t('Run')}
        </Button>
      </form>
    </>
  );
}
