import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/** What the card leaves behind while it fills the window. */
interface Place {
  height: number;
  scrolled: readonly { element: Element; top: number; left: number }[];
}

/**
 * A card that can fill the window and come back, without anything in it being made anew. `frame` keeps its place on the
 * page, `dialog` is what grows, `button` does it.
 */
export function useViewer() {
  const frame = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLDialogElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const pending = useRef(0);
  const [place, setPlace] = useState<Place>();

  useLayoutEffect(() => {
    const { current: element } = dialog;
    if (!element || !place) return;
    cancelAnimationFrame(pending.current);
    element.close();
    element.showModal();
    button.current?.focus();
    return () => {
      element.close();
      element.open = true; // `show` would take the focus
      button.current?.focus({ preventScroll: true });
      const restore = () => {
        for (const { element, top, left } of place.scrolled) element.scrollTo({ top, left, behavior: 'instant' });
      };
      restore();
      // What has shrunk meanwhile may have its height again only now.
      pending.current = requestAnimationFrame(() => {
        pending.current = requestAnimationFrame(restore);
      });
    };
  }, [place]);

  return {
    frame,
    dialog,
    button,
    isExpanded: place !== undefined,
    height: place?.height,
    expand: () => setPlace(placeOf(frame.current)),
    /** At once, so that whatever follows finds the page as it was. */
    collapse: () => flushSync(() => setPlace(undefined)),
  };
}

function placeOf(card: HTMLElement | null): Place {
  const scrolled: Place['scrolled'][number][] = [];
  for (let element = card?.parentElement; element; element = element.parentElement) {
    const { scrollTop: top, scrollLeft: left, scrollHeight, clientHeight, scrollWidth, clientWidth } = element;
    if (scrollHeight > clientHeight || scrollWidth > clientWidth) scrolled.push({ element, top, left });
  }
  return { height: card?.offsetHeight ?? 0, scrolled };
}
