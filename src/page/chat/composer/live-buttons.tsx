/*
 * Offers to send the draft into a running turn, either before the next model step or after the
 * current work. The table of modes gives the buttons here and the labels in the list of sent
 * messages.
 */
import { Button } from '../../shared/kit/button.js';
import { phrase, t } from '../../shared/language/translate.js';
import { useChat, useConversation } from '../conversation.js';
import type { LiveMessage } from '../store/chat-state.js';

type Mode = LiveMessage['input']['mode'];

export const modes: Readonly<Record<Mode, { label: string; title: string }>> = {
  steer: { label: phrase('Insert message'), title: phrase('Send before the next model step') },
  followUp: { label: phrase('Queue message'), title: phrase('Send after current work finishes') },
};

/** Two ways to add to what the agent is doing. */
export function LiveButtons() {
  const { store, target, chat, input } = useConversation();
  // The status alone is not enough: a message must itself be marked as running, so that there is a
  // turn to add to.
  const isOpen = useChat(
    ({ status, messageSending, draft, messages }) =>
      status === 'running' &&
      !messageSending &&
      draft.trim() !== '' &&
      messages.findLast(({ executionStatus }) => executionStatus === 'running') !== undefined,
  );
  const submit = async (mode: Mode) => {
    const { draft } = chat.state;
    input.current?.focus(); // the button is closed until the host has answered
    const wasTaken = await store.submitMessage(target, draft, mode);
    // The draft goes only if the message was taken and nothing was typed meanwhile: "Stop" changed
    // to "Stop it" during the wait stays.
    if (wasTaken && chat.state.draft === draft) store.setDraft(target.id, '');
  };
  return Object.entries(modes).map(([mode, { label, title }]) => (
    <Button key={mode} title={t(title)} disabled={!isOpen} onClick={() => void submit(mode as Mode)}>
      {t(label)}
    </Button>
  ));
}
