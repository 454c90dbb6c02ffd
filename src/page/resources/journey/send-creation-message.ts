import { type ChatStore, isBusy } from '../../shared/chat-store.js';
import { requestText } from '../../shared/creation-messages.js';
import type { ConnectionAssistant } from '../../shared/screen-navigation.js';
import type { Creation } from './journey-facts.js';

/**
 * Has the assistant work on a request, and resolves when its turn is over. Rejects with what the user can do about it when
 * the message cannot be sent; how a turn went stands in its chat.
 */
export async function sendCreationMessage(
  assistant: ConnectionAssistant | undefined,
  { id, connectionId }: Pick<Creation, 'id' | 'connectionId'>,
  message: string,
  connectionIds: readonly string[] = connectionId ? [connectionId] : [],
): Promise<void> {
  if (!assistant) throw new Error(texts.unavailable);
  const { store, target } = assistant;
  await assistant.ensureReady();
  refuseBusy(store, target.id);
  if (!(await store.restoreConversation(target, true))) {
    refuseBusy(store, target.id);
    throw new Error(texts.notRestored);
  }
  refuseBusy(store, target.id); // it may have begun to work meanwhile
  let isStarted = false;
  const onStarted = () => {
    isStarted = true;
  };
  const options = { includeDraftImages: false, preserveDraft: true, connectionIds, onStarted };
  await store.send(target, requestText(id, message), 'conversation', undefined, options);
  if (isStarted) return;
  refuseBusy(store, target.id);
  throw new Error(texts.notRestored);
}

function refuseBusy(store: ChatStore, agentId: string): void {
  if (isBusy(store.get(agentId))) throw new Error(texts.busy);
}

const texts = {
  unavailable: 'The setup assistant is unavailable. Reopen Connections and retry.',
  busy: 'The assistant is busy. Your setup request is saved; wait for its current work, then continue here.',
  notRestored:
    'Could not restore the assistant conversation. Your setup request is saved; retry when history is available.',
} as const;
