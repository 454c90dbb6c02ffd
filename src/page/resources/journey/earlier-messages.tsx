import { useDeferredValue } from 'react';
import type { ChatViewMessage } from '../../shared/chat-store.js';
import { SetupMessage } from './setup-message.js';

const AT_ONCE = 5;

/** Drawing hundreds of messages takes seconds, in which the page still has to answer. The first ones are there at once. */
export function EarlierMessages({ messages }: { messages: readonly ChatViewMessage[] }) {
  const drawn = useDeferredValue(messages, messages.slice(0, AT_ONCE));
  return (
    <div className="grid grid-cols-1 gap-4">
      {drawn.map((message) => (
        <div key={message.id} className="[contain-intrinsic-height:auto_200px] [content-visibility:auto]">
          <SetupMessage message={message} />
        </div>
      ))}
    </div>
  );
}
