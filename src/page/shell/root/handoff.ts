import type { HandoffSchema } from '../../../contracts/executions/execution-outcome.js';
import { type ChatStore, isBusy } from '../../shared/chat-store.js';
import type { Store } from '../../shared/store.js';
import type { DirectoryReader } from './directory-reader.js';
import { readinessOf } from './readiness.js';
import type { RootState } from './state.js';

/**
 * Lets specialists go on with what the primary assistant hands over. What is thrown here is shown beside the request,
 * which stays where it is.
 */
export function continueHandoffs(store: Store<RootState>, directory: DirectoryReader, chats: ChatStore): () => void {
  const goOn = async (executionId: string, { target, prompt }: HandoffSchema) => {
    const specialist = await directory.find(target.id);
    if (chats.onHandoff !== goOn) return; // the workspace has changed, or the page is closing
    if (!specialist) {
      throw new Error('The specialist is unavailable. Your original request remains in the original conversation.');
    }
    if (isBusy(chats.get(specialist.id))) {
      throw new Error(
        'The specialist is busy. Your original request remains in the original conversation; wait before continuing.',
      );
    }
    if (!readinessOf(store.state.provider, specialist).ready) {
      const { draft } = chats.get(specialist.id);
      chats.setDraft(specialist.id, [draft, prompt].filter(Boolean).join('\n\n'));
      throw new Error(
        'The specialist needs model setup. Your request is preserved in its draft; open Configuration, then continue there.',
      );
    }
    await chats.send(specialist, prompt, 'conversation', executionId);
  };
  chats.onHandoff = goOn;
  return () => {
    chats.onHandoff = undefined;
  };
}
