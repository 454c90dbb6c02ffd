import type { SessionEntry } from '@ulmira/pi-runtime/session';
import { messageText } from '../../kernel/conversation-message.js';
import { withoutExecutionContext } from '../../kernel/execution-context.js';
import { sha256 } from '../../kernel/json.js';
import { agentMemoryContext } from '../../kernel/memory-context.js';
import { type VisibleMessage, visibleMessages } from '../../kernel/visible-messages.js';
import { readConversation } from './conversation-file.js';
import { readSnapshot } from './snapshots.js';
import type { Turn } from './turns.js';

/**
 * A conversation as its user saw it. Old ones hold what the model was sent, without a note of the user's part: for those
 * alone it is looked up in what each execution was told.
 */
export async function visibleConversation(
  entries: readonly SessionEntry[],
  directory: string,
  turns: readonly Turn[],
): Promise<VisibleMessage[]> {
  let isOld = false;
  const visible = visibleMessages(entries, (text) => {
    isOld ||= withoutExecutionContext(text) !== undefined;
    return undefined;
  });
  if (!isOld) return visible;

  const prompts: { readonly prompt: string; readonly sent: string }[] = [];
  for (const { executionId } of turns) {
    const snapshot = await readSnapshot(directory, executionId);
    if (snapshot?.promptHash !== sha256(snapshot?.prompt ?? '')) continue; // a credential was taken out
    prompts.push({ prompt: snapshot.prompt, sent: snapshot.prompt + agentMemoryContext(snapshot.context) });
  }
  return visibleMessages(entries, (text) => {
    const sent = withoutExecutionContext(text);
    return prompts.find((candidate) => candidate.sent === sent)?.prompt;
  });
}

/** What was said in a conversation. One that cannot be read says nothing, so that a list of many still stands. */
export async function visibleTexts(
  directory: string,
  { path, turns }: { readonly path: string | undefined; readonly turns: readonly Turn[] },
): Promise<{ executionId: string | undefined; text: string }[]> {
  try {
    const file = path === undefined ? undefined : await readConversation(path);
    const messages = file ? await visibleConversation(file.entries, directory, turns) : [];
    return messages.map((message) => ({ executionId: message.executionId, text: messageText(message) }));
  } catch {
    return []; // whoever opens the conversation learns what is wrong with it
  }
}
