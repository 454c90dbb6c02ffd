import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import { useChat, useConversation } from '../conversation.js';

/** So far above the view, they are read before the reader gets there. */
const AHEAD = '1200px 0px 0px';

/** Stands above a conversation whose beginning has not been read, and reads on as soon as somebody comes near. */
export function EarlierMessages() {
  const { store, target, view } = useConversation();
  const first = useChat(({ messages }) => messages[0]?.id);
  const { act, busy, error } = useAct();
  const button = useRef<HTMLButtonElement>(null);
  const read = () =>
    void act('reading', async () => {
      await store.loadEarlier(target, (draw) => view.growAbove(() => flushSync(draw)));
    });
  const onNear = useRef(read);
  onNear.current = read;
  useEffect(() => {
    const root = button.current?.closest('section');
    if (!button.current || !root) return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && onNear.current(), {
      root,
      rootMargin: AHEAD,
    });
    observer.observe(button.current);
    return () => observer.disconnect();
  }, [first]); // still near, when what came was short

  return (
    // The browser would keep this in its place, and not what is being read.
    <div className="grid justify-items-center gap-1 [overflow-anchor:none]">
      <Button ref={button} busy={busy !== undefined} onClick={read}>
        {busy ? t('Loading earlier messages…') : t('Show earlier messages')}
      </Button>
      {error && (
        <p role="alert" className="text-pretty text-bad-ink">
          {error}
        </p>
      )}
    </div>
  );
}
