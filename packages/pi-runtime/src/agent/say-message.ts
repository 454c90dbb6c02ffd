import type { AssistantMessage, Message } from '../types.js';
import type { SessionState } from './session-state.js';

/** Adds a message that is complete from the start. */
export function sayMessage(state: SessionState, message: Message): void {
  state.manager.begin(message);
  tellAndAppend(state, message, () => state.emit({ type: 'message_start', message }));
}

/** Adds an answer whose beginning has been told already. */
export function finishAnswer(state: SessionState, message: AssistantMessage): void {
  state.manager.begin(message);
  tellAndAppend(state, message);
}

/** Listeners add entries of their own in front of the message's. When one throws, what was said is kept all the same. */
function tellAndAppend({ manager, emit }: SessionState, message: Message, start?: () => void): void {
  try {
    start?.();
    emit({ type: 'message_end', message });
  } finally {
    manager.append({ type: 'message', message });
  }
}
