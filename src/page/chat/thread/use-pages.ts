import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { EndKeeper } from './end-keeper.js';

/** So few that drawing a page never keeps the browser from answering its user. */
const PAGE_MESSAGES = 8;
/** Enough to fill a screen. The numbers count from the page that was the last one when the conversation opened. */
const FIRST_PAGE = -1;

export interface Page<Message> {
  number: number;
  messages: readonly Message[];
}

/** Cuts a list into pages that stay the same when messages are added at either end. */
export function pagesOf<Message>(messages: readonly Message[], origin: number, first: number): Page<Message>[] {
  const pages: Page<Message>[] = [];
  const start = Math.max(first, -Math.ceil(origin / PAGE_MESSAGES));
  for (let number = start; origin + number * PAGE_MESSAGES < messages.length; number++) {
    const from = origin + number * PAGE_MESSAGES;
    pages.push({ number, messages: messages.slice(Math.max(0, from), from + PAGE_MESSAGES) });
  }
  return pages;
}

/**
 * The end of a long conversation, which is drawn at once. What lies before it is added while the browser has nothing
 * else to do, until everything is there.
 */
export function usePages<Message extends { id: string }>(
  messages: readonly Message[],
  view: EndKeeper,
): Page<Message>[] {
  const [known, setKnown] = useState<{ id: string | undefined; fromEnd: number }>();
  const [first, setFirst] = useState(FIRST_PAGE);
  let origin = messages.findIndex(({ id }) => id === known?.id);
  // Earlier steps give their reply another id, and the end of the conversation stays where it was.
  if (origin < 0) origin = Math.max(0, messages.length - (known?.fromEnd ?? PAGE_MESSAGES));
  const fromEnd = messages.length - origin;
  const id = messages[origin]?.id;
  if (known?.id !== id || known?.fromEnd !== fromEnd) setKnown({ id, fromEnd });
  const hasEarlier = origin + first * PAGE_MESSAGES > 0;
  useEffect(() => {
    if (!hasEarlier) return;
    const grow = () => view.growAbove(() => flushSync(() => setFirst(first - 1)));
    const idle = requestIdleCallback(grow, { timeout: 1_000 });
    return () => cancelIdleCallback(idle);
  }, [hasEarlier, first, view]);
  return pagesOf(messages, origin, first);
}
