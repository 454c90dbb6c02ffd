import type { SessionEntry } from '@ulmira/pi-runtime/session';
import { messageText, USER_PROMPT_ATTRIBUTION } from '../../formats/conversation-message.js';
import { withoutExecutionContext } from '../../formats/execution-context.js';
import { readSnapshot } from '../../formats/execution-snapshot.js';
import { agentMemoryContext } from '../../formats/memory-context.js';
import { type VisibleMessage, visibleMessages } from '../../formats/visible-messages.js';
import { sha256 } from '../../kernel/json.js';
import { type ConversationFile, readConversation } from './conversation-file.js';
import type { Turn } from './turns.js';

/** A message without what only models need, which is most of a conversation. */
export interface SaidMessage extends Omit<VisibleMessage, 'content'> {
  readonly text: string;
  /** Only messages of the assistant have some. */
  readonly thinking?: string;
}

/** A conversation as its user saw it. */
export interface VisibleConversation {
  readonly messages: readonly SaidMessage[];
  readonly digest: string;
  readonly damaged: boolean;
  /** How many of the first messages are those of the earlier reading. */
  readonly taken: number;
  /** How many messages no further line changes. */
  readonly settled: number;
  /** Helps to read the conversation again. */
  readonly file?: ConversationFile;
  readonly past?: Past;
}

/** What no further line changes: all before the last execution. */
interface Past {
  readonly entries: number;
  readonly messages: number;
}
const nothing: Past = { entries: 0, messages: 0 };

/**
 * Reads a conversation. Old ones hold what the model was sent, without a note of the user's part: for those alone the
 * turns are asked for, since what each execution was told says it.
 */
export async function readVisibleConversation(
  path: string,
  directory: string,
  turns: () => Promise<readonly Turn[]>,
  earlier?: VisibleConversation,
): Promise<VisibleConversation | undefined> {
  const file = await readConversation(path, earlier?.file);
  if (!file) return undefined;
  const { digest, damaged, entries, hashOf } = file;
  const known = earlier?.file === file && earlier.past && isChain(entries, earlier.past.entries) ? earlier : undefined;
  const past = known?.past ?? nothing;
  let isOld = false;
  const noteOld = (text: string) => {
    isOld ||= withoutExecutionContext(text) !== undefined;
    return undefined;
  };
  const recent = visibleMessages(entries.slice(past.entries), noteOld, hashOf);
  if (isOld) {
    const visible = await withOldPrompts(file, directory, await turns());
    return { digest, damaged, messages: visible.map(saidMessage), taken: 0, settled: 0, file };
  }
  const messages = [...(known?.messages.slice(0, past.messages) ?? []), ...recent.map(saidMessage)];
  const next = pastOf(file, messages);
  return { digest, damaged, messages, taken: past.messages, settled: next.messages, file, past: next };
}

/** Whether each entry from there on follows the one before it. */
const isChain = (entries: readonly SessionEntry[], start: number): boolean =>
  entries.slice(start).every(({ parentId }, index) => parentId === (entries[start + index - 1]?.id ?? null));

function pastOf({ entries, hashOf }: ConversationFile, messages: readonly SaidMessage[]): Past {
  const last = entries.findLastIndex(
    (entry) => entry.type === 'custom' && entry.customType === USER_PROMPT_ATTRIBUTION,
  );
  if (last < 0 || !isChain(entries, last)) return nothing;
  const recent = visibleMessages(entries.slice(last), undefined, hashOf);
  return { entries: last, messages: messages.length - recent.length };
}

function saidMessage({ content, ...message }: VisibleMessage): SaidMessage {
  const text = messageText({ content });
  if (message.role === 'user' || typeof content === 'string') return { ...message, text };
  const thoughts = content.flatMap((part) => (part.type === 'thinking' ? [part.thinking] : []));
  return { ...message, text, thinking: thoughts.join('\n\n') };
}

async function withOldPrompts(
  { entries, hashOf }: ConversationFile,
  directory: string,
  turns: readonly Turn[],
): Promise<VisibleMessage[]> {
  const prompts: { readonly prompt: string; readonly sent: string }[] = [];
  for (const { executionId } of turns) {
    const snapshot = await readSnapshot(directory, executionId);
    if (snapshot?.promptHash !== sha256(snapshot?.prompt ?? '')) continue; // a credential was taken out
    prompts.push({ prompt: snapshot.prompt, sent: snapshot.prompt + agentMemoryContext(snapshot.context) });
  }
  const promptOf = (text: string) => {
    const sent = withoutExecutionContext(text);
    return prompts.find((candidate) => candidate.sent === sent)?.prompt;
  };
  return visibleMessages(entries, promptOf, hashOf);
}

/** What was said in a conversation. One that cannot be read says nothing, so that a list of many still stands. */
export async function saidIn(
  directory: string,
  { path, turns }: { readonly path: string | undefined; readonly turns: readonly Turn[] },
): Promise<readonly SaidMessage[]> {
  if (path === undefined) return [];
  try {
    return (await readVisibleConversation(path, directory, async () => turns))?.messages ?? [];
  } catch {
    return []; // whoever opens the conversation learns what is wrong with it
  }
}
