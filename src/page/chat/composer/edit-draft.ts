import type { GuidanceItemSchema } from '../../../contracts/agents/guidance.js';
import type { Conversation } from '../conversation.js';

type Target = Pick<Conversation, 'store' | 'target' | 'input'>;

/** Puts the text of a message into the composer, and selects it there. */
export function editInComposer({ store, target, input }: Target, text: string): void {
  store.prefillSuggestion(target.id, text);
  const { draft } = store.get(target.id);
  select(input, draft, draft.length - text.length, draft.length);
}

/** Puts a prompt example where the caret is. Its use is counted when the message is sent. */
export function insertExample({ store, target, input }: Target, { id, prompt }: GuidanceItemSchema): void {
  const { draft } = store.get(target.id);
  const { selectionStart = draft.length, selectionEnd = draft.length } = input.current ?? {};
  const { text, caret } = insertLine(draft, selectionStart, selectionEnd, prompt);
  store.setDraft(target.id, text);
  store.selectGuidance(target.id, id);
  select(input, text, caret, caret);
}

/** Replaces a part of the text by lines of their own. */
export function insertLine(text: string, start: number, end: number, inserted: string) {
  const before = text.slice(0, start) + (/\S$/.test(text.slice(0, start)) ? '\n' : '') + inserted;
  const after = text.slice(end);
  return { text: before + (/^\S/.test(after) ? '\n' : '') + after, caret: before.length };
}

/** Once the composer shows the draft, unless it shows another one by then. */
function select(input: Target['input'], draft: string, start: number, end: number): void {
  requestAnimationFrame(() => {
    if (input.current?.value !== draft) return;
    input.current.focus();
    input.current.setSelectionRange(start, end);
  });
}
