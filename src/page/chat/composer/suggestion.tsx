/*
 * Shows the agent that the chat state suggests for a request, with one button to go there and one
 * to dismiss it. Both clear the suggestion in the store under the current target, which makes the
 * row disappear.
 */
import { ArrowUpRight, X } from 'lucide-react';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { t } from '../../shared/language/translate.js';
import { useChat, useConversation } from '../conversation.js';

/** Another agent may suit the request better. */
export function Suggestion() {
  const { store, target, suggestionTarget, onOpenSuggestion } = useConversation();
  const suggestion = useChat((chat) => chat.suggestion);
  // Stays undefined without a suggestion, without a lookup from the application, or when the
  // lookup does not know the agent; nothing is drawn then.
  const agent = suggestion && suggestionTarget?.(suggestion.agentId);
  if (!agent) return null;
  const open = () => {
    // Dismissed here first; the text handed on comes from the suggestion as it was drawn.
    store.dismissSuggestion(target.id);
    onOpenSuggestion?.(agent, suggestion.text);
  };
  return (
    <div
      role="status"
      className="mb-2 flex min-h-9 items-center gap-2 rounded-lg border border-line py-1 pr-1 pl-2 text-ink-2"
    >
      <AgentAvatar target={agent} size="xs" />
      <p className="min-w-0 flex-1">
        {t('This request may suit')} <b className="font-semibold text-ink">{agentName(agent)}</b>
      </p>
      <Button aria-label={t('Open {v0}', { v0: agentName(agent) })} onClick={open}>
        {t('Open')}
        <ArrowUpRight aria-hidden className="size-4" strokeWidth={1.75} />
      </Button>
      <IconButton icon={X} label={t('Dismiss suggestion')} onClick={() => store.dismissSuggestion(target.id)} />
    </div>
  );
}
